const digits = (text: string): string => text.replace(/\D/g, '');

export interface Mask {
  /** What the field begins with. */
  start: string;
  /** What is typed as it is written. */
  format(text: string): string;
}

const CARD: Mask = {
  start: '',
  format: (text) =>
    digits(text)
      .slice(0, 19)
      .replace(/\d{4}(?=\d)/g, '$& '),
};

/** The ten digits after "+7". People begin their number with 8 or 7, before the prefix or after it. */
function national(text: string): string {
  const all = digits(text).replace(/^8/, '7').replace(/^7/, '');
  return all.replace(/^[78](?=9)/, '').slice(0, 10);
}

const PHONE: Mask = {
  start: '+7 ',
  format(text) {
    const [, area = '', first = '', second = '', third = ''] = /^(\d{0,3})(\d{0,3})(\d{0,2})(\d{0,2})/.exec(national(text)) ?? [];
    // A group of two begins with a dash once it is whole.
    const pair = (group: string) => group && (group.length > 1 ? '-' : ' ') + group;
    return `+7 ${area}${first && ` ${first}`}${pair(second)}${pair(third)}`;
  },
};

export const MASKS: Record<string, Mask | undefined> = { card: CARD, phone: PHONE };

/** Writes a field's value in its mask, with the caret beside the same digit. */
export function applyMask(input: HTMLInputElement, mask: Mask): void {
  const before = input.value;
  const written = mask.format(before);
  if (written === before) return;
  // Counted from the end, since the beginning of a number may have been put right. What no longer fits is gone from there.
  let behind = digits(before.slice(input.selectionEnd ?? before.length));
  while (!digits(written).endsWith(behind)) behind = behind.slice(0, -1);
  input.value = written;
  let at = written.length;
  for (let left = behind.length; left > 0 && at > mask.start.length; at--) if (/\d/.test(written[at - 1])) left--;
  while (behind && at > mask.start.length && /\D/.test(written[at - 1])) at--;
  if (document.activeElement === input) input.setSelectionRange(at, at);
}
