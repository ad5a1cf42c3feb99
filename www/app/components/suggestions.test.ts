/*
 * Drives the suggestion list in a browser, with a search whose answers the test gives by hand.
 * Typing starts a delayed search, `answer` waits for that search and settles it, and `offered`
 * reads the visible buttons. Each test gets a fresh field, and aborting `life` takes its list and
 * listeners away.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { $$, html } from '#kit/html';
import { suggestions } from './suggestions';

let life: AbortController;
let field: HTMLTextAreaElement;
/**
 * Resolvers of the searches begun, by word, so a test can answer them late or in any order.
 */
let answers: Map<string, (words: string[]) => void>;

beforeEach(() => {
  document.body.innerHTML = '<div><textarea></textarea></div>';
  field = document.querySelector('textarea')!;
  life = new AbortController();
  answers = new Map();
  suggestions<string>(field, field.parentElement!, {
    word: /(?:^|\s)#(\w+)$/,
    find: (word) => new Promise((answer) => answers.set(word, answer)),
    row: (word) => html`${word}`,
    text: (word) => `${word} `,
    signal: life.signal,
  });
});
afterEach(() => life.abort());

const offered = () => $$('.suggestions:not([hidden]) button').map(({ textContent }) => textContent);
const answer = async (word: string, ...words: string[]) => {
  await vi.waitUntil(() => answers.has(word));
  answers.get(word)!(words);
};

test('the keyboard chooses a word, which takes the place of what was typed before the caret', async () => {
  const sent = vi.fn();
  // Stands for a field that sends on Enter. The list listens on the host in the capture phase, so
  // an Enter that chooses never gets here.
  field.addEventListener('keydown', ({ key }) => key === 'Enter' && sent());
  field.value = 'Едем  скоро';
  field.focus();
  // Between the two spaces: the suggestion's own trailing space must replace the second one, not
  // add a third.
  field.setSelectionRange(5, 5);
  await userEvent.keyboard('#se');
  await answer('se', 'sea', 'seal');
  await vi.waitFor(() => expect(offered()).toEqual(['sea', 'seal']));
  await userEvent.keyboard('{ArrowDown}{ArrowDown}');
  // The name of the marked suggestion for screen readers.
  expect(document.getElementById(field.getAttribute('aria-activedescendant')!)?.textContent).toBe('seal');
  await userEvent.keyboard('{Enter}');
  expect(field.hasAttribute('aria-activedescendant')).toBe(false);
  // The text "seal " replaces "se" and the space after it, from 6 to 9, so the caret lands at 6 +
  // 5 = 11.
  expect([field.value, field.selectionStart, offered(), sent.mock.calls.length]).toEqual(['Едем #seal скоро', 11, [], 0]);
  await userEvent.keyboard('{Enter}');
  expect(sent).toHaveBeenCalledOnce();
});

test('what an earlier word finds is never offered for a later one, nor for none', async () => {
  await userEvent.type(field, '#s');
  // The search for "s" must have begun before "k" is typed, or the delay would merge both into
  // one.
  await vi.waitUntil(() => answers.has('s'));
  await userEvent.type(field, 'k');
  await answer('s', 'sea');
  await answer('sk', 'sky');
  await vi.waitFor(() => expect(offered()).toEqual(['sky']));
  await userEvent.type(field, ' ');
  expect(offered()).toEqual([]);
});
