import { own } from '#common/own';

const MODIFIERS: Record<string, string> = {
  ControlLeft: 'LCtrl',
  ControlRight: 'RCtrl',
  AltLeft: 'LAlt',
  AltRight: 'RAlt',
  ShiftLeft: 'LShift',
  ShiftRight: 'RShift',
  MetaLeft: 'Win',
  MetaRight: 'Win',
};

const NAMES: Record<string, string> = {
  Backquote: '`',
  Minus: '-',
  Equal: '=',
  BracketLeft: '[',
  BracketRight: ']',
  Backslash: '\\',
  Semicolon: ';',
  Quote: "'",
  Comma: ',',
  Period: '.',
  Slash: '/',
  Space: 'Space',
  CapsLock: 'CapsLock',
  Tab: 'Tab',
  Insert: 'Insert',
  Delete: 'Delete',
  Home: 'Home',
  End: 'End',
  PageUp: 'PageUp',
  PageDown: 'PageDown',
  Pause: 'Pause',
  ScrollLock: 'ScrollLock',
  ArrowUp: 'Up',
  ArrowDown: 'Down',
  ArrowLeft: 'Left',
  ArrowRight: 'Right',
};

/** The name of a key by its position, whatever the keyboard layout; empty if it can't be a hotkey. */
function nameOf(code: string): string {
  const [, sign, ofPad] = /^(?:(?:Key|Digit)([A-Z\d])|Numpad(\w+))$/.exec(code) ?? [];
  if (ofPad) return `Num${ofPad}`;
  return sign ?? (/^F[1-9]\d?$/.test(code) ? code : own(NAMES, code)) ?? '';
}

/** The pressed combination in the form that settings keep: "Ctrl+Shift+M", "LCtrl" alone, "Mouse4". Empty if it can't be a hotkey. */
export function comboOf(event: KeyboardEvent | MouseEvent): string {
  if (event instanceof MouseEvent) return event.button >= 3 ? `Mouse${event.button + 1}` : '';
  const modifier = own(MODIFIERS, event.code);
  if (modifier) return modifier;
  const name = nameOf(event.code);
  if (!name) return '';
  const held = [event.ctrlKey && 'Ctrl', event.altKey && 'Alt', event.shiftKey && 'Shift', event.metaKey && 'Win'];
  return [...held.filter(Boolean), name].join('+');
}

/** The last key of a combination, without its modifiers. */
export const mainKey = (combo: string): string => combo.slice(combo.lastIndexOf('+') + 1);

/** Whether the key alone types a character or moves the caret, so that a text field needs it. */
export const isPlain = (combo: string): boolean => !/\+|^(?:[LR](?:Ctrl|Alt|Shift)|Win|F\d+|Mouse\d+)$/.test(combo);

export const keyLabel = (combo: string): string =>
  combo.replace('`', 'Ё (`)').replace('Mouse4', 'Боковая кнопка мыши 1').replace('Mouse5', 'Боковая кнопка мыши 2') || 'Не задано';
