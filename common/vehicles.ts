/** What people read for each kind of vehicle that drives or delivers. */
export const VEHICLE_NAMES = { moto: 'Moto', economico: 'Econômico', carro: 'Carro' };

/** ABC1234, and the newer ABC1D23. */
export const PLATE = /^[A-Z]{3}\d[A-Z0-9]\d{2}$/;
