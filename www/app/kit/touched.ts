import { choicesOf } from './choices';
import { $$ } from './html';

type Control = HTMLInputElement | HTMLElement;

/** The state of each control when its form was opened or last updated. */
const began = new WeakMap<Control, string>();

/** The fields and switches in a form, without search fields. */
const controlsIn = (form: ParentNode): Control[] => $$('input:not([type="search"]), textarea, select, [aria-checked]', form);

const standOf = (control: Control): string => control.ariaChecked ?? (control as HTMLInputElement).value;

/** The name under which a control is sent. Radio buttons have the name of their group. */
const nameOf = (control: Control): string | undefined =>
  control.role === 'radio'
    ? control.closest<HTMLElement>('[data-name]')?.dataset.name
    : (control as HTMLInputElement).name || control.dataset.id || control.dataset.act;

const isTouched = (control: Control): boolean => began.get(control) !== standOf(control);

/** Makes the present state of a form the one from which changes count. */
export const begin = (form: ParentNode): void => sending(form)();

/** Call this when a form is sent, and the returned function after the answer: changes then count from what was sent. */
export function sending(form: ParentNode): () => void {
  const sent = controlsIn(form).map((control) => [control, standOf(control)] as const);
  return () => sent.forEach(([control, stand]) => void began.set(control, stand));
}

/** The user's changes in a form as one text, empty when there are none. */
export const changesIn = (form: ParentNode): string =>
  controlsIn(form)
    .filter(isTouched)
    .map((control) => `${nameOf(control)} ${standOf(control)}`)
    .join('\0');

/** Returns a function that tells whether the user has changed the field of a name. */
export function touchedIn(form: ParentNode): (name: string) => boolean {
  const touched = new Set(controlsIn(form).filter(isTouched).map(nameOf));
  return (name) => touched.has(name);
}

/** Keeps only the fields that the user has changed. The others may have been changed elsewhere. */
export function touched<T extends object>(form: ParentNode, values: T): Partial<T> {
  const isTouched = touchedIn(form);
  return Object.fromEntries(Object.entries(values).filter(([name]) => isTouched(name))) as Partial<T>;
}

/** The state that a control has for a value. */
function standFor(control: Control, value: unknown): string {
  if (control.role === 'radio') return String(control.dataset.value === String(value ?? ''));
  return control.ariaChecked ? String(!!value) : String(value ?? '');
}

function put(control: Control, stand: string): void {
  if (control.role === 'radio') {
    if (stand === 'true') choicesOf(control)?.choose(control.dataset.value!);
  } else if (control.ariaChecked) control.ariaChecked = stand;
  // A select accepts only values that it offers.
  else if (!(control instanceof HTMLSelectElement) || [...control.options].some(({ value }) => value === stand))
    (control as HTMLInputElement).value = stand;
}

/** Shows other people's changes in an open form, except where the user has changed something. */
export function takeOver<T extends object>(form: HTMLElement, record: Partial<T>): void {
  const isTouched = touchedIn(form);
  const named = controlsIn(form).flatMap((control) => {
    const name = nameOf(control);
    return name && name in record ? { control, isLeft: !isTouched(name), stand: standFor(control, record[name as keyof T]) } : [];
  });
  for (const { control, isLeft, stand } of named) if (isLeft) put(control, stand);
  // If both have made the same change, it no longer counts as the user's.
  for (const { control, isLeft, stand } of named) if (isLeft || standOf(control) === stand) began.set(control, standOf(control));
  // Previews listen to `input`.
  form.dispatchEvent(new Event('input'));
}
