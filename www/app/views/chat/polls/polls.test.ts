/*
 * Tests polls, checklists and their dialogs through the page itself: clicks and typed values go
 * in, and texts, classes and requests are checked. `open` puts one message into the state and
 * draws it in a hand-built view. `service` stands in for the server: a test takes the next request
 * from it, checks the body and answers or refuses it. Since answers arrive later, `until` repeats
 * a check until it holds.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import type { Chat, Message, NewChecklist, NewPoll, PollMedia } from '#common/types';
import { service, until } from '#core/standin';
import { state } from '#core/state';
import { $, $$, fill, h, html } from '#kit/html';
import { closePanels } from '#kit/overlays';
import { closeAllPages, handleBack, push } from '#kit/pages';
import { onListActs } from '../list/acts';
import { rowHtml } from '../list/row';
import { ChatView } from '../view';
import '../features';
import { checklistDialog, pollDialog } from '.';

/**
 * Anna is the user in these tests. Lena sends the messages by default, so the user's rights come
 * from the settings of the list and not from being its author.
 */
const anna = { id: 1, name: 'Анна' };
const lena = { id: 2, name: 'Лена' };

/**
 * Counts on across tests, because the maps for solutions, percentages and kept texts live as long
 * as their modules. A repeated id would bring in what an earlier test left.
 */
let next = 1;

/** Draws a conversation with one message. */
async function open(message: Partial<Message>, chat: Partial<Chat> = {}): Promise<ChatView> {
  const view = new ChatView({ id: 7, type: 'group', title: 'Поход', member: true, role: 'member', ...chat });
  const record: Message = { id: next++, chat_id: 7, type: 'poll', sender: lena, created_at: 0, ...message };
  // The message has to be in the state as well as on the page, since votes and ticks are merged
  // into the loaded copy.
  state.msgs.set(7, [record]);
  view.el = h(html`<section class="page"><div class="msgs"><div class="msg-list"></div></div></section>`);
  view.scroller = view.$('.msgs')!;
  view.list = view.$('.msg-list')!;
  view.entry = push(view.el);
  view.drawn.set(record);
  fill(view.list, rowHtml(view, record));
  onListActs(view);
  await until(() => expect($('.poll, .tasks', view.list)).not.toBeNull());
  return view;
}

/**
 * The text runs straight into the percentage: "A100%" is option A with 100%.
 */
const options = (view: ChatView) => $$('.opt', view.list).map(({ textContent }) => textContent);
const words = (view: ChatView) => $('.poll > small', view.list)!.textContent;

beforeEach(() => {
  document.body.innerHTML = '<div id="app"></div>';
  state.me = anna;
});

// Dropping requests that were left open keeps the next test from receiving them.
afterEach(() => {
  closePanels();
  closeAllPages();
  service.open.length = 0;
});

// In the first two polls Anna hasn't voted, so no percentages show. In the third, "133%" is option
// "1" with 33%: one of three voters, rounded. The last two are the same quiz with and without the
// solution; without it the shares show, but no marks.
test.each<[media: PollMedia, says: string, shows: string[]]>([
  [{ options: [{ text: 'Да' }, { text: 'Нет' }] }, 'Опрос · 0 голосов', ['Да', 'Нет']],
  [{ options: [{ text: 'Да', votes: [2, 3] }], anonymous: true }, 'Анонимный опрос · 2 голоса', ['Да']],
  [{ options: [1, 2, 3].map((id) => ({ text: `${id}`, votes: [id] })) }, 'Опрос · 3 голоса', ['133%', '233%', '333%']],
  [
    { quiz: true, correct: 1, explanation: 'Так', options: [{ text: 'A', votes: [1] }, { text: 'B' }] },
    '🧠 Викторина · 1 ответ',
    ['❌ A100%', '✅ B0%'],
  ],
  [{ quiz: true, options: [{ text: 'A', votes: [1] }, { text: 'B' }] }, '🧠 Викторина · 1 ответ', ['A100%', 'B0%']],
])('%o', async (media, says, shows) => {
  const view = await open({ media });
  expect(words(view)).toBe(says);
  expect(options(view)).toEqual(shows);
  // Without an explanation both sides are undefined, so this also checks that the paragraph is
  // absent.
  expect($('.poll-why', view.list)?.textContent).toBe(media.explanation && '💡 Так');
});

test('a later copy of a quiz that lacks the right answer keeps the one that was told', async () => {
  // The quiz as it is before a vote, without `correct`.
  const asked: PollMedia = { quiz: true, options: [{ text: 'Три' }, { text: 'Четыре' }] };
  const view = await open({ media: asked });
  $$('.opt', view.list)[0].click();
  const request = await service.next('POST /api/messages/');
  expect(request.body).toEqual({ on: [0], off: [] });
  const voted = { ...asked, options: [{ text: 'Три', votes: [1] }, { text: 'Четыре' }] };
  const [{ id }] = state.msgs.get(7)!;
  request.answer({ id, chat_id: 7, type: 'poll', media: { ...voted, correct: 1, explanation: 'По пальцам' } });
  await until(() => expect(options(view)).toEqual(['❌ Три100%', '✅ Четыре0%']));
  expect($('.toast')?.textContent).toBe('💡 По пальцам');

  // Built from `voted`, which has no `correct`, so the marks below can only come from the solution
  // remembered after the vote.
  const later: Message = {
    id,
    chat_id: 7,
    type: 'poll',
    created_at: 0,
    sender: lena,
    media: { ...voted, options: [voted.options[0], { text: 'Четыре', votes: [3] }] },
  };
  fill(view.list, rowHtml(view, later));
  // Two people have now voted, one for each option, hence 50% twice.
  expect(options(view)).toEqual(['❌ Три50%', '✅ Четыре50%']);
  // The option is closed by now, so the click must not lead to a request.
  $$('.opt', view.list)[1].click();
  expect(service.open, 'a quiz is answered once').toEqual([]);
});

test('a tick shows at once, leaves the ticks of others alone and turns back when it is refused', async () => {
  const items = ['Котёл', 'Чай'].map((text, i) => ({ id: i + 1, text }));
  const view = await open({ type: 'checklist', media: { title: 'Вещи', items, others_mark: true } });
  const ticked = () => $$('.task', view.list).map(({ ariaChecked }) => ariaChecked === 'true');
  const click = (at: number) => $$('.task', view.list)[at].click();
  click(0);
  await until(() => expect(ticked()).toEqual([true, false]));
  click(1);
  await until(() => expect(ticked()).toEqual([true, true]));
  // Both requests are open at once: ticks of different items have different keys, so the second
  // doesn't wait for the first.
  const [first, second] = [await service.next('POST'), await service.next('POST')];
  expect(first.body).toEqual({ action: 'toggle', item: 1, done: true });
  // Somebody else has added an item since, and this answer doesn't have it yet.
  state.msgs.get(7)![0].media = { title: 'Вещи', items: [...items, { id: 3, text: 'Карта' }], others_mark: true };
  // Confirms item 1 and lacks item 3. Taking over the whole list from here would lose the item
  // that was added meanwhile.
  first.answer({ media: { items: [{ ...items[0], done_by: 1 }, items[1]] } });
  second.answer({ error: 'Список закрыт' }, 403);
  // Item 1 stays ticked, item 2 turns back after the refusal, and item 3 is still there without a
  // tick.
  await until(() => expect(ticked()).toEqual([true, false, false]));
  expect($('.toast')?.textContent).toBe('Список закрыт');
});

test('an added item is no longer than the service takes, and comes back when it is refused', async () => {
  const view = await open({ type: 'checklist', media: { items: [], others_add: true } });
  const field = () => $<HTMLInputElement>('.modal input');
  $('.task.add', view.list)!.click();
  // The number is written out, so a change of the limit for items has to be made here too.
  await until(() => expect(field()?.maxLength).toBe(200));
  field()!.value = 'Печенье';
  $('.modal .btn.primary')!.click();
  (await service.next('POST')).answer({ error: 'Список закрыт' }, 403);
  await until(() => expect($('.toast')?.textContent).toBe('Список закрыт'));
  // The second dialog must begin with the refused text, which `addTask` put back when the request
  // failed.
  $('.task.add', view.list)!.click();
  await until(() => expect(field()?.value).toBe('Печенье'));
  closePanels();
});

// Anna isn't the author, so she needs the matching setting. In a channel she must also be an
// admin, and without membership the settings don't help. The row with 50 items has reached the
// limit, so the button for adding is gone although adding is allowed.
test.each<[chat: Partial<Chat>, allowed: string, count: number, may: [mark: boolean, add: boolean]]>([
  [{}, 'others_mark', 1, [true, false]],
  [{}, 'others_add', 1, [false, true]],
  [{}, 'others_add', 50, [false, false]],
  [{ type: 'channel' }, 'others_mark others_add', 1, [false, false]],
  [{ type: 'channel', role: 'admin' }, 'others_mark others_add', 1, [true, true]],
  [{ member: false }, 'others_mark others_add', 1, [false, false]],
])('in %o, a list that allows %s, with %i items', async (chat, allowed, count, [mark, add]) => {
  const items = Array.from({ length: count }, (_, i) => ({ id: i + 1, text: 'Дело' }));
  // Turns "others_mark others_add" into an object with both settings true.
  const media = Object.fromEntries(allowed.split(' ').map((right) => [right, true]));
  const view = await open({ type: 'checklist', media: { items, ...media } }, chat);
  expect(!$('.task', view.list)!.matches('.fixed')).toBe(mark);
  expect(!!$('.task.add', view.list)).toBe(add);
});

const send = () => $('.sheet-foot > .btn')!.click();
const press = (label: string) =>
  $$('.sheet button')
    .find(({ textContent }) => textContent.includes(label))!
    .click();
/**
 * Fills the fields from the first one on. There must be at least as many fields as texts.
 */
const write = (texts: string[], inputs = $$<HTMLInputElement>('.poll-rows input')) =>
  texts.forEach((text, i) => {
    inputs[i].value = text;
  });
const toasts = () => $$('.toast').map(({ textContent }) => textContent);

test('a quiz counts only the options that are sent, and keeps what was typed until the service has it', async () => {
  const view = await open({ media: { options: [] } });
  pollDialog(view);
  send();
  expect(toasts()).toContain('Нужен вопрос и минимум 2 варианта');
  $<HTMLInputElement>('[name="question"]')!.value = ' Сколько? ';
  // Two fields are there at first, so eight presses reach the limit of ten. The other four must
  // change nothing.
  for (let i = 0; i < 12; i++) press('Добавить вариант');
  expect($$('.poll-rows input')).toHaveLength(10);
  // Switched on before the quiz, to show that a quiz is sent with `multiple: false` all the same.
  press('Несколько ответов');
  press('Викторина');
  write(['Один', '', 'Два', '', ' Три ']);
  // The fourth field is empty, so its mark can't be the right answer. The fifth holds "Три", which
  // is sent as index 2 because two filled fields come before it.
  $$('.poll-mark')[3].click();
  send();
  expect(toasts()).toContain('Отметьте правильный ответ кружком справа');
  $$('.poll-mark')[4].click();
  send();
  const request = await service.next('POST /api/chats/7/messages');
  const media: NewPoll = {
    question: 'Сколько?',
    options: ['Один', 'Два', 'Три'],
    anonymous: true,
    multiple: false,
    quiz: true,
    correct: 2,
    explanation: '',
  };
  expect(request.body).toMatchObject({ type: 'poll', media });
  request.answer({ error: 'Слишком часто' }, 429);
  await until(() => expect(toasts()).toContain('Слишком часто'));
  send();
  const again = await service.next('POST /api/chats/7/messages');
  // After the refusal the sheet is still open with its contents, and sending again gives an equal
  // body.
  expect(again.body).toEqual(request.body);
  again.answer({});
  await until(() => expect($('.sheet.show')).toBeNull());
});

test('Enter leads through the items of a new checklist and adds one at the end', async () => {
  const view = await open({ media: { options: [] } }, { type: 'private' });
  checklistDialog(view);
  expect($('.sheet')!.textContent).toContain('Собеседник может добавлять пункты');
  send();
  expect(toasts()).toContain('Добавьте хотя бы один пункт');
  const fields = () => $$<HTMLInputElement>('.poll-rows input');
  const enter = () =>
    document.activeElement!.dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter', bubbles: true, cancelable: true }));
  // Starts in the second of three fields. The first Enter moves to the third, and the next one
  // adds a fourth and moves there.
  fields()[1].focus();
  for (const count of [3, 4]) {
    enter();
    expect(fields()).toHaveLength(count);
    expect(document.activeElement).toBe(fields().at(-1));
  }
  // The blank first item is left out, and the title nobody typed becomes the default one.
  write(['', 'Хлеб']);
  send();
  const media: NewChecklist = { title: 'Список дел', items: ['Хлеб'], others_mark: true, others_add: true };
  expect((await service.next('POST')).body).toMatchObject({ type: 'checklist', media });
});

test('a half-filled poll closes only when one agrees to lose it', async () => {
  const view = await open({ media: { options: [] } });
  pollDialog(view);
  // Nothing has been typed yet, so going back closes the sheet without a question.
  handleBack();
  await until(() => expect($('.sheet')).toBeNull());
  pollDialog(view);
  write(['Да']);
  const another = () => push(h(html`<section class="page"></section>`));
  // Leaves by going back and by opening another page. "Отмена" keeps the sheet with its text,
  // "Закрыть" gives it up.
  for (const [leave, answer, left] of [
    [handleBack, 'Отмена', 'Да'],
    [another, 'Отмена', 'Да'],
    [another, 'Закрыть', undefined],
  ] as const) {
    const opened = leave();
    // The rejected promise makes `until` try again as long as no dialog is there.
    const dialog = await until(() => $('.modal:not([inert])') ?? Promise.reject(new Error('no question')));
    $$('button', dialog)
      .find(({ textContent }) => textContent === answer)!
      .click();
    await until(() => expect($('.modal')).toBeNull());
    expect($<HTMLInputElement>('.sheet:not([inert]) .poll-rows input')?.value).toBe(left);
    // `push` returns an object whose `closed` tells what became of the new page: it is closed
    // again when the user stays with the poll, and remains when the poll is given up.
    if (typeof opened === 'object') expect(opened.closed).toBe(!!left);
  }
});
