const digits = (text: string): string => text.replace(/\D/g, '');

export interface Mask {
  /** The beginning of every value. */
  start: string;
  /** Formats what the user has typed. */
  format(text: string): string;
}

const CARD: Mask = {
  start: '',
  format: (text) =>
    digits(text)
      .slice(0, 19)
      .replace(/\d{4}(?=\d)/g, '$& '),
};

/** The ten digits after "+7". People also type an 8 or 7 there, before the prefix or after it. */
function national(text: string): string {
  const all = digits(text).replace(/^8/, '7').replace(/^7/, '');
  return all.replace(/^[78](?=9)/, '').slice(0, 10);
}

const PHONE: Mask = {
  start: '+7 ',
  format(text) {
    const [, area = '', first = '', second = '', third = ''] = /^(\d{0,3})(\d{0,3})(\d{0,2})(\d{0,2})/.exec(national(text)) ?? [];
    // A dash comes before a complete pair of digits, and a space before a single one.
    const pair = (group: string) => group && (group.length > 1 ? '-' : ' ') + group;
    return `+7 ${area}${first && ` ${first}`}${pair(second)}${pair(third)}`;
  },
};

export const MASKS: Record<string, Mask | undefined> = { card: CARD, phone: PHONE };

/** Formats the field and keeps the caret beside the same digit. */
export function applyMask(input: HTMLInputElement, mask: Mask): void {
  const before = input.value;
  const written = mask.format(before);
  if (written === before) return;
  // Counted from the end, since formatting may change the beginning. Digits that were cut off at the end don't count.
  let behind = digits(before.slice(input.selectionEnd ?? before.length));
  while (!digits(written).endsWith(behind)) behind = behind.slice(0, -1);
  input.value = written;
  let at = written.length;
  for (let left = behind.length; left > 0 && at > mask.start.length; at--) if (/\d/.test(written[at - 1])) left--;
  while (behind && at > mask.start.length && /\D/.test(written[at - 1])) at--;
  if (document.activeElement === input) input.setSelectionRange(at, at);
}
