import { choicesOf } from './choices';
import { $$ } from './html';

type Control = HTMLInputElement | HTMLElement;

/** How the controls of forms stood when these were opened, or after somebody else's change was taken over. */
const began = new WeakMap<Control, string>();

/** The fields and switches in an element. A search there changes nothing. */
const controlsIn = (form: ParentNode): Control[] => $$('input:not([type="search"]), textarea, select, [aria-checked]', form);

const standOf = (control: Control): string => control.ariaChecked ?? (control as HTMLInputElement).value;

/** Under what the value of a control goes out. One of several choices has the name of their group. */
const nameOf = (control: Control): string | undefined =>
  control.role === 'radio'
    ? control.closest<HTMLElement>('[data-name]')?.dataset.name
    : (control as HTMLInputElement).name || control.dataset.id || control.dataset.act;

const isTouched = (control: Control): boolean => began.get(control) !== standOf(control);

/** From now on, what stands otherwise was changed by the user. */
export const begin = (form: ParentNode): void => sending(form)();

/** To be called when a form goes out: with the answer, the returned function makes what went the state from which changes count. */
export function sending(form: ParentNode): () => void {
  const sent = controlsIn(form).map((control) => [control, standOf(control)] as const);
  return () => sent.forEach(([control, stand]) => void began.set(control, stand));
}

/** What the user has changed in a form, as one text: empty when all is as it was. */
export const changesIn = (form: ParentNode): string =>
  controlsIn(form)
    .filter(isTouched)
    .map((control) => `${nameOf(control)} ${standOf(control)}`)
    .join('\0');

/** Tells for a name whether the user has changed what stands there. */
export function touchedIn(form: ParentNode): (name: string) => boolean {
  const touched = new Set(controlsIn(form).filter(isTouched).map(nameOf));
  return (name) => touched.has(name);
}

/** Of what a form would send, the fields that the user has changed: the others may be different by now. */
export function touched<T extends object>(form: ParentNode, values: T): Partial<T> {
  const isTouched = touchedIn(form);
  return Object.fromEntries(Object.entries(values).filter(([name]) => isTouched(name))) as Partial<T>;
}

/** How a control stands that shows a value. */
function standFor(control: Control, value: unknown): string {
  if (control.role === 'radio') return String(control.dataset.value === String(value ?? ''));
  return control.ariaChecked ? String(!!value) : String(value ?? '');
}

function put(control: Control, stand: string): void {
  if (control.role === 'radio') {
    if (stand === 'true') choicesOf(control)?.choose(control.dataset.value!);
  } else if (control.ariaChecked) control.ariaChecked = stand;
  // A select takes only values that it offers.
  else if (!(control instanceof HTMLSelectElement) || [...control.options].some(({ value }) => value === stand))
    (control as HTMLInputElement).value = stand;
}

/** Shows in a form what others have made of its record, except where the user has changed something. */
export function takeOver<T extends object>(form: HTMLElement, record: Partial<T>): void {
  const isTouched = touchedIn(form);
  const named = controlsIn(form).flatMap((control) => {
    const name = nameOf(control);
    return name && name in record ? { control, isLeft: !isTouched(name), stand: standFor(control, record[name as keyof T]) } : [];
  });
  for (const { control, isLeft, stand } of named) if (isLeft) put(control, stand);
  // What both have changed alike isn't the user's change any longer.
  for (const { control, isLeft, stand } of named) if (isLeft || standOf(control) === stand) began.set(control, standOf(control));
  // Previews follow what is typed.
  form.dispatchEvent(new Event('input'));
}
