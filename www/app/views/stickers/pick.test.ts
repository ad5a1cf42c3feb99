/*
 * Runs the emoji sheet in a real browser page, by clicking its buttons and reading both the
 * promise's result and the stored list of recent emoji. The document and `localStorage` are
 * emptied after each test.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { ls } from '#core/ls';
import { pickEmoji } from './pick';

afterEach(() => {
  document.body.replaceChildren();
  localStorage.clear();
});

/** Repeats the click until the sheet takes it: the first one may count as a double tap on what opened the sheet. */
const press = (sheet: string, name: string) =>
  vi.waitFor(
    () => (page.getByRole('dialog', { name: sheet }).getByRole('button', { name, exact: true }).last().element() as HTMLElement).click(),
    { timeout: 20_000 },
  );

async function pick(emoji: string): Promise<string | null> {
  // Not awaited here, because the promise settles only once the press below has closed the sheet.
  const picked = pickEmoji('Статус');
  await press('Статус', emoji);
  return picked;
}

test('one emoji of all is chosen, and stands first the next time', async () => {
  expect(await pick('😀')).toBe('😀');
  expect(await pick('🔥')).toBe('🔥');
  expect(ls.get('recent_emoji')).toEqual(['🔥', '😀', '❤️', '😂', '👍', '😍', '🥳', '😎', '🙏']);
  // Fills the list with 24 other emoji, so the next pick has to push one out.
  ls.set(
    'recent_emoji',
    Array.from({ length: 24 }, (_, i) => String.fromCodePoint(0x1f400 + i)),
  );
  expect(await pick('😀')).toBe('😀');
  expect(ls.get('recent_emoji')).toHaveLength(24);

  const nothing = pickEmoji();
  await press('Выберите эмодзи', 'Закрыть');
  expect(await nothing).toBeNull();
});
