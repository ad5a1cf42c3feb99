import { afterEach, expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { ls } from '#core/ls';
import { pickEmoji } from './pick';

afterEach(() => {
  document.body.replaceChildren();
  localStorage.clear();
});

async function pick(emoji: string): Promise<string | null> {
  const picked = pickEmoji('Статус');
  await page.getByRole('dialog', { name: 'Статус' }).getByRole('button', { name: emoji, exact: true }).last().click();
  return picked;
}

test('one emoji of all is chosen, and stands first the next time', async () => {
  expect(await pick('😀')).toBe('😀');
  expect(await pick('🔥')).toBe('🔥');
  expect(ls.get('recent_emoji')).toEqual(['🔥', '😀', '❤️', '😂', '👍', '😍', '🥳', '😎', '🙏']);
  ls.set(
    'recent_emoji',
    Array.from({ length: 24 }, (_, i) => String.fromCodePoint(0x1f400 + i)),
  );
  expect(await pick('😀')).toBe('😀');
  expect(ls.get('recent_emoji')).toHaveLength(24);

  const nothing = pickEmoji();
  await vi.waitFor(() => page.getByRole('dialog', { name: 'Выберите эмодзи' }).getByRole('button', { name: 'Закрыть' }).click());
  expect(await nothing).toBeNull();
});
