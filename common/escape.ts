const ESCAPES: Record<string, string> = { '&': '&amp;', '<': '&lt;', '>': '&gt;', '"': '&quot;', "'": '&#39;' };

/** Text as it stands in markup, also inside quoted attributes. */
export const esc = (value: unknown) => String(value ?? '').replace(/[&<>"']/g, (mark) => ESCAPES[mark] as string);
