const clock = new Intl.DateTimeFormat('pt-BR', { hour: '2-digit', minute: '2-digit' });
const day = new Intl.DateTimeFormat('pt-BR', { day: '2-digit', month: '2-digit' });
const DAY = 24 * 3_600_000;

/** When something begins: "hoje, 19:00", "amanhã, 19:00" or "18/07, 19:00". Nothing for what is no time. */
export function descubraQuando(time: unknown) {
  const ts = Number(time) || 0;
  if (Number.isNaN(new Date(ts).getTime())) return '';
  const isDay = (other: number) => new Date(ts).toDateString() === new Date(other).toDateString();
  const when = isDay(Date.now()) ? 'hoje' : isDay(Date.now() + DAY) ? 'amanhã' : day.format(ts);
  return `${when}, ${clock.format(ts)}`;
}

/** How long ago something was published. */
export function descubraDesde(time: number) {
  const minutes = Math.max(0, Math.round((Date.now() - time) / 60_000));
  if (minutes < 1) return 'agora';
  if (minutes < 60) return `há ${minutes} min`;
  const hours = Math.round(minutes / 60);
  return hours < 24 ? `há ${hours} h` : `há ${Math.round(hours / 24)} d`;
}
