/** What authors warn of. Media with such a mark is covered at first. */
export const MARCAS_SENSIVEIS: Record<string, string> = {
  nudez: 'Nudez',
  violencia: 'Violência',
  sangue: 'Sangue/ferimentos',
  drogas: 'Drogas',
};
