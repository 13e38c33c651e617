const SITES: [name: string, host: RegExp][] = [
  ['google', /(^|\.)google\./],
  ['instagram', /(^|\.)instagram\.com$/],
  ['facebook', /(^|\.)facebook\.com$/],
  ['whatsapp', /(^|\.)(whatsapp\.com|wa\.me)$/],
  ['telegram', /(^|\.)(telegram\.org|t\.me)$/],
];

/** The channel that somebody came by: the campaign's name, else the other site; empty for neither. */
export function sourceOf(campaign: string, referrer: string, ownHost?: string) {
  if (campaign) return campaign.toLowerCase();
  if (!URL.canParse(referrer)) return '';
  const { host: from, hostname } = new URL(referrer);
  if (from === ownHost) return '';
  return SITES.find(([, host]) => host.test(hostname))?.[0] ?? hostname.replace(/^www\./, '');
}
