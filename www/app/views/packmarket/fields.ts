/*
 * Asks for a new value of one pack field in a dialog and returns it as a partial pack, ready to be
 * sent as a change. The table of fields supplies the label and input limits, while the price alone
 * is also formatted before editing and parsed after it. Nothing is sent from here; that is left to
 * the caller.
 */
import { LENGTHS } from '#common/limits';
import { fmt, rublesOf } from '#common/money';
import type { OpenCreatorPack } from '#common/records/packmarket';
import { modal } from '#kit/dialog';
import { field } from '#kit/form';
import { $ } from '#kit/html';
import { toast } from '#kit/toast';

const FIELDS = {
  title: { label: 'Название набора', max: LENGTHS.pack },
  description: { label: `Описание (до ${LENGTHS.packAbout} символов)`, max: LENGTHS.packAbout },
  price: { label: 'Цена в рублях (0 — бесплатно)', max: 10, inputmode: 'decimal' },
};
export type PackField = keyof typeof FIELDS;

/** Edits one field of a pack. Resolves with the change, or undefined when there is none. */
export async function askField(name: PackField, pack: OpenCreatorPack): Promise<Partial<OpenCreatorPack> | undefined> {
  const { label, ...options } = FIELDS[name];
  // The price is a number and needs turning into text for the input; the other fields are text
  // already.
  const value = name === 'price' ? fmt(pack.price) : pack[name];
  const share = `С каждой продажи вы получите ${100 - pack.fee}%, остальное — комиссия Vantiro.`;
  const typed = await modal({
    title: label,
    text: name === 'price' ? share : undefined,
    html: field(name, label, { ...options, value, lines: name === 'description' }),
    buttons: [
      { label: 'Отмена', value: null },
      { label: 'Сохранить', cls: 'primary', collect: (dialog) => $<HTMLInputElement>('[name]', dialog)!.value.trim() },
    ],
  });
  // Only null means cancel. A test for any falsy value would also drop an empty string, and a
  // description could then no longer be cleared.
  if (typed === null) return undefined;
  if (name !== 'price') return { [name]: typed };
  const price = rublesOf(typed);
  // An empty or invalid price must not count as 0: the pack would be free.
  if (Number.isFinite(price)) return { price };
  toast('Введите цену числом');
  return undefined;
}
