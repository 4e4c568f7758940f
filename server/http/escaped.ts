const SIGNS: Readonly<Record<string, string>> = { '&': '&amp;', '<': '&lt;', '>': '&gt;', '"': '&quot;', "'": '&#39;' };

/** Text as it may stand anywhere in markup. */
export const escaped = (text: string): string => text.replace(/[&<>"']/g, sign => SIGNS[sign]);
