const ENTITIES: Record<string, string> = { '&': '&amp;', '<': '&lt;', '>': '&gt;', '"': '&quot;' };

/** A text without the characters that XML forbids: they would make the whole file unreadable. */
export const xmlText = (text: string): string =>
  // biome-ignore lint/suspicious/noControlCharactersInRegex: they are what has to go.
  text.replace(/[\u0000-\u0008\u000B\u000C\u000E-\u001F\uFFFE\uFFFF]/g, '');

/** A text as it may stand in an XML file, in an attribute too. */
export const xmlEsc = (text: string): string => xmlText(text).replace(/[&<>"]/g, (sign) => ENTITIES[sign]!);
