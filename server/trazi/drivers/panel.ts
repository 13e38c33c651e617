import { eq } from 'drizzle-orm';
import { Hono } from 'hono';
import type { TraziMotorista } from '../../../client/trazi/records';
import { startOfBrazilianDay } from '../../../common/dates';
import { anybody, currentUser } from '../../accounts/access';
import { cityOf } from '../../accounts/cities';
import { db } from '../../core/db';
import { settings } from '../../core/settings';
import { countDevices } from '../../notices/push';
import { registrationOf, situationOf } from '../registrations/registrations';
import { seeDriver } from '../rides/free-drivers';
import { trustOf } from '../rides/trust';
import { currentRideOf, drivingRecord, ridesOfferedTo } from '../rides/views';
import { ridesDriven, sumOf } from './earnings';
import { founderRecord } from './founders';
import { drivers } from './schema';
import { walletOf } from './wallet';

export const panelRoutes = new Hono()
  /** For guests too: whoever has no registration gets the form for one. */
  .get('/api/trazi/driver/panel', anybody, (c) => {
    const me = currentUser(c);
    const registration = me && registrationOf(me.id, 'motorista');
    const driver = me && db.select().from(drivers).where(eq(drivers.account_sub, me.id)).get();
    if (!registration || !driver) return c.json<TraziMotorista>({ cadastrado: false });
    seeDriver(me.id);
    const { lat, lng, founder_place } = driver;
    const today = ridesDriven(me.id, startOfBrazilianDay(Date.now()));
    return c.json<TraziMotorista>({
      cadastrado: true,
      liberado: registration.status === 'ativo',
      motorista: {
        online: driver.online,
        nome: me.name,
        foto: me.picture,
        fundador: founder_place !== null,
        fundadorVaga: founder_place ?? undefined,
        veiculo: driver.vehicle,
        cor: driver.color,
        placa: driver.plate,
        verificado: driver.verified,
        nota: drivingRecord(me.id).rating,
        posicao: lat === null || lng === null ? undefined : { lat, lng },
        cidade: cityOf(driver.city)?.name ?? driver.city,
      },
      hoje: { ganho: sumOf(today) / 100, corridas: today.length },
      atual: currentRideOf(me.id),
      disponiveis: ridesOfferedTo(me.id),
      mensagem: situationOf(registration),
      avisos: {
        servidor: true,
        aparelhos: countDevices(me.id),
        whatsapp: settings.deskWhatsapp ? `https://wa.me/${settings.deskWhatsapp}` : undefined,
      },
      confianca: trustOf(me.id, 'motorista'),
      carteira: walletOf(driver),
      fundador: founderRecord(driver),
    });
  });
