/*
 * Opens a code pad from a focused button and closes it inside `submit`, to check where the focus
 * and the closing keystroke end up.
 */
import { expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { h, html } from '#kit/html';
import { openCodePad } from './codepad';

test('the key that ends the pad presses nothing beneath it', async () => {
  const submit = vi.fn((_, pad) => pad.close());
  const ask = vi.fn(() => void openCodePad({ level: 'chat code', title: 'Код', text: '', submit }));
  const button = h<HTMLButtonElement>(html`<button>Выключить</button>`);
  button.onclick = ask;
  document.body.append(h(html`<div id="app"></div>`));
  document.querySelector('#app')!.append(button);
  button.focus();
  await userEvent.keyboard('{Enter}');
  await userEvent.keyboard('2468{Enter}');
  expect(submit).toHaveBeenCalledWith('2468', expect.anything());
  expect(document.activeElement).toBe(button);
  // A second call would mean that the Enter which sent 2468 also clicked the refocused button.
  expect(ask).toHaveBeenCalledTimes(1);
});
