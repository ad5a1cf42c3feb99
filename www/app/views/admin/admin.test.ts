import '/www/styles/index.css';
import { beforeEach, expect, test, vi } from 'vitest';
import type { AbuseReport } from '#common/records/admin';
import { bus } from '#core/bus';
import { service, until } from '#core/standin';
import { state } from '#core/state';
import { $, $$ } from '#kit/html';
import { closeAllPages } from '#kit/pages';
import { choose, freshApp, press, shown, tap, toasted, write } from '#kit/testing';
import { openAdmin, tabsOf } from './panel';
import { bump } from './tables';
import { deviceText } from './tabs/bugs';
import { monthly } from './tabs/prices';
import { picturesOf } from './tabs/reports';
import { plainTarget } from './tabs/withdrawals';
import { signedRubles } from './usercard/acts';

beforeEach(() => {
  // Pages go first, so that nothing the previous test opened is still there when the app starts
  // afresh.
  closeAllPages();
  freshApp();
});

/**
 * Runs of whitespace become one space, so expectations don’t depend on how the templates are
 * indented. It reads at once and doesn’t wait: where the text comes later, wrap it in `until`.
 */
const words = (selector: string) => $(selector)?.textContent?.replace(/\s+/g, ' ').trim();

/**
 * Waits for the row, because the list appears only some time after its request is answered. The
 * first row that contains the name is taken.
 */
const openCard = async (name: string) =>
  (await shown(() => $$('.list > button').find(({ textContent }) => textContent?.includes(name)))).click();

test('versions, sums and accounts as they are typed, counted on and copied', () => {
  // The third number goes up without carrying, so 1.9.9 becomes 1.9.10. A missing third number
  // counts as 0, a suffix such as "-beta" is dropped, and a fourth number stays as it is. With no
  // version at all, the result is 1.0.1.
  expect(['', null, '2.4', '1.9.9', '1.8.0-beta', '1.2.3.4'].map(bump)).toEqual(['1.0.1', '1.0.1', '2.4.1', '1.9.10', '1.8.1', '1.2.4.4']);
  // A comma is the decimal sign, and spaces, the ruble sign and a typographic minus are accepted.
  // Three digits after the comma give NaN, so "1,234" is taken neither for 1.234 nor for 1234. An
  // empty field is 0. `toEqual` treats NaN as equal to NaN.
  expect(['300,50', '+5', '-150', '−1 000,5 ₽', '', '1,234', '12-3'].map(signedRubles)).toEqual([
    300.5,
    5,
    -150,
    -1000.5,
    0,
    Number.NaN,
    Number.NaN,
  ]);
  // Phone and card numbers lose their separators, and the phone keeps its plus. The name in a game
  // is left untouched, because its space and hyphen belong to it. The entry without a method is
  // handled as a card.
  expect(
    [
      { method: 'phone', card: '+7 921 555-18-04' } as const,
      { card: '2200 7001 5532 4410' },
      { method: 'game', card: 'north wind-7' } as const,
    ].map(plainTarget),
  ).toEqual(['+79215551804', '2200700155324410', 'north wind-7']);
});

test('of what was reported, every picture is shown, in whatever company it came', () => {
  const [photo, film, song] = ['a.png', 'b.mp4', 'c.mp3'].map((url) => ({ url }));
  // Inside this test, the name hides the imported `shown`. The addresses are joined, so an empty
  // string means that no picture was found.
  const shown = (type: string | undefined, media: NonNullable<AbuseReport['snapshot']>['media']) =>
    picturesOf({ snapshot: { type, media } })
      .map(({ url }) => url)
      .join(' ');
  // The type decides, not the file's extension: the same b.mp4 is a picture as a "gif" and isn’t
  // one as a "video". In an album each item is judged by its own type, and an item without a type
  // counts as a picture.
  expect([
    shown('image', photo),
    shown('gif', film),
    shown('video', film),
    shown('voice', song),
    shown('album', [{ ...film, type: 'video' }, photo, { url: 'd.png', type: 'image' }]),
    shown(undefined, [{ ...song, type: 'audio' }]),
    shown('text', undefined),
  ]).toEqual(['a.png', 'b.mp4', '', '', 'a.png d.png', '', '']);
});

test('what was reported is there to be judged: films, sounds and stickers, with the words beside them', async () => {
  state.me = { id: 1, name: 'Соня', staff_role: 'moderator' };
  openAdmin();
  const about = (id: number, snapshot: object) => ({ id, kind: 'message', reason_text: 'Спам', created_at: Date.now(), snapshot });
  (await service.next('GET /api/admin/reports?status=open')).answer([
    about(1, { type: 'video', text: 'Смотрите', media: { url: '/uploads/a.mp4' } }),
    about(2, { type: 'voice', media: { url: '/uploads/b.ogg' } }),
    about(3, { type: 'sticker', media: { url: '/uploads/c.webp', kind: 'webp' } }),
    about(4, { type: 'dice', media: { emoji: '🎲', value: 3 } }),
    about(5, { type: 'videonote', media: { url: '/uploads/d.webm' } }),
    about(6, { type: 'poll', media: { question: 'Кого бить?', options: [{ text: 'Илью' }] } }),
  ]);
  // All six must be there before they are taken apart by position.
  await until(() => expect($$('.adm-quote')).toHaveLength(6));
  const [film, sound, sticker, dice, note, poll] = $$('.adm-quote');
  // An exact comparison for the film: its quote holds the sender's words and nothing else, no name
  // of the type either.
  expect([film.textContent, !!$('video', film), !!$('audio', sound), !!$('img', sticker)]).toEqual(['Смотрите', true, true, true]);
  expect(dice.textContent).not.toContain('dice');
  // A poll has no file to show, so its question and options are written out as text.
  expect([!!$('video', note), poll.textContent]).toEqual([true, '[📊 Кого бить?]— Илью']);
});

test('where somebody else has decided, the card that moves up rests: a tap may be meant for the other one', async () => {
  state.me = { id: 1, name: 'Соня', staff_role: 'moderator' };
  openAdmin();
  (await service.next('GET /api/admin/reports?status=open')).answer([report(31), report(32)]);
  await until(() => expect($$('.adm-req')).toHaveLength(2));
  // `meant.ts` ignores taps on what rests. On a busy machine, a tap of this test could come when that is over.
  const rested = new Promise<void>((done) => {
    // The observer is set up before the news is sent. The mark is temporary, and looking for it at
    // intervals could miss it.
    const watch = new MutationObserver(() => {
      // The mark may be on the card itself or on anything around it.
      if (!$('.adm-req')?.closest('[data-rests]')) return;
      watch.disconnect();
      done();
    });
    // `attributeFilter` alone switches on the watching of attributes. Only changes on elements
    // already in the document are reported, not an element that is added with the mark on it.
    watch.observe(document.body, { attributeFilter: ['data-rests'], subtree: true });
  });
  bus.emit('ws:admin', { kind: 'report', counts: { reports: 1 } });
  // Report 31 is gone from the answer, so 32 moves up to where 31 was.
  (await service.next('GET /api/admin/reports?status=open')).answer([report(32)]);
  await rested;
  expect($$('.adm-req')).toHaveLength(1);
});

test('the reason of a decision that didn’t arrive is there for the next try', async () => {
  state.me = { id: 1, name: 'Илья', is_admin: true };
  openAdmin('wd');
  (await service.next('GET /api/admin/withdrawals')).answer([{ id: 4, amount: 300, card: 'vetrova', method: 'game', status: 'pending' }]);
  // Looked up anew each time, because the second attempt opens another dialog with another field.
  const reason = () => shown(() => $<HTMLInputElement>('.modal [name="reason"]'));
  await press('Отклонить');
  (await reason()).value = 'Такого игрока нет';
  // The confirming button is the last one in the dialog, after "Отмена", as in `askReason`.
  $$('.modal .btn').at(-1)!.click();
  // `fail` stands for a broken connection, unlike `answer` with an error status, where the service
  // did reply.
  (await service.next('POST /api/admin/withdrawals/4')).fail();
  await toasted('Нет соединения с сервером');
  await press('Отклонить');
  expect((await reason()).value).toBe('Такого игрока нет');
});

test('each role has its tabs; a wanted one that it lacks gives way to its first', async () => {
  expect(tabsOf({ id: 1, name: 'Аня' })).toEqual([]);
  expect(tabsOf({ id: 1, name: 'Аня', staff_role: 'support' }).every((key) => key === 'sup')).toBe(true);
  // An administrator's rights aren’t narrowed by a lesser staff role held at the same time.
  expect(tabsOf({ id: 1, name: 'Аня', is_admin: true, staff_role: 'moderator' })).toContain('users');
  state.me = { id: 1, name: 'Аня' };
  // With no tabs to show, the panel doesn’t open at all, even when a tab is named.
  openAdmin('rep');
  expect($('.adm')).toBeNull();
  state.me = { id: 1, name: 'Аня', staff_role: 'moderator' };
  // A moderator has no "users" tab, so the panel opens on reports, the first one they do have.
  openAdmin('users');
  expect(words('.adm-head h2')).toBe('Жалобы');
  expect(words('.adm-nav')).toContain('Модерация');
  expect(words('.adm-nav')).not.toContain('Выводы');
});

/**
 * A report as the service sends it; tests tell reports apart by `id`, and `text` is what the quote
 * shows. Tests further up can use it too, since their bodies run only after the whole module has
 * been evaluated.
 */
const report = (id: number, text = 'Купите слона'): AbuseReport => ({
  id,
  kind: 'message',
  reason_text: 'Спам',
  reports_on_target: 1,
  chat_id: 5,
  status: 'open',
  created_at: Date.now(),
  snapshot: { text, chat: 'Двор', type: 'text' },
});

test('news come into the list that is open: ticks stay, a late answer changes nothing, a decision is sent once', async () => {
  state.me = { id: 1, name: 'Соня', staff_role: 'moderator' };
  openAdmin();
  (await service.next('GET /api/admin/reports?status=open')).answer([report(1), report(2)]);
  // Finds the box in the first card by its exact label, and does so at every call: the list is
  // drawn again in between, so an element kept from before might no longer be in the page.
  const tick = (label: string) =>
    shown(() =>
      $$('.adm-req:first-child label')
        .find(({ textContent }) => textContent === label)
        ?.querySelector('input'),
    );
  // "Удалить" is ticked from the start, so this click clears it, while the next one sets
  // "Заблокировать". One box of each kind shows that both sorts of change survive the new list.
  (await tick('Удалить')).click();
  (await tick('Заблокировать')).click();

  bus.emit('ws:admin', { kind: 'report', counts: { reports: 3 } });
  // This request stays unanswered until the newer one has brought its list. Its answer then holds
  // only report 9 and must not replace the four cards.
  const late = await service.next('GET /api/admin/reports');
  bus.emit('ws:admin', { kind: 'report', counts: { reports: 4 } });
  (await service.next('GET /api/admin/reports')).answer([report(1, 'Купите двух слонов'), report(2), report(3), report(4)]);
  await until(() => expect($$('.adm-req')).toHaveLength(4));
  late.answer([report(9)]);
  await until(() => expect(words('.adm-quote')).toContain('двух слонов'));
  // The number comes from the latest event, whose count was 4.
  expect(words('[data-id="rep"] .badge')).toBe('4');
  expect([(await tick('Удалить')).checked, (await tick('Предупредить')).checked, (await tick('Заблокировать')).checked]).toEqual([
    false,
    true,
    true,
  ]);

  // Rejecting comes first among the buttons and applying second. The three clicks follow each
  // other with no pause, so only the first, on "apply", may lead to a request.
  const [reject, apply] = $$<HTMLButtonElement>('.adm-req:first-child .adm-acts > button');
  apply.click();
  reject.click();
  apply.click();
  const sent = await service.next('POST /api/admin/reports/1');
  // The body repeats the ticks as they stood at the click; 0 minutes means that no mute was
  // chosen.
  expect(sent.body).toEqual({ action: 'resolve', delete: false, warn: true, mute_minutes: 0, ban: true });
  sent.answer({ done: ['предупреждение', 'блокировка'] });
  await toasted('Готово: предупреждение, блокировка');
  expect([$$('.adm-req').length, service.count('POST /api/admin/reports')]).toEqual([3, 1]);
});

test('rubles are given once however often one tries, and nothing comes up over a panel that is closed', async () => {
  state.me = { id: 1, name: 'Илья', is_admin: true, staff_role: 'owner' };
  const boris = { id: 7, name: 'Борис', username: 'boris', balance: 100 };
  const card = {
    ...boris,
    banned: false,
    premium_until: 0,
    ban_reason: '',
    earned: 0,
    withdrawn: 0,
    messages: 1,
    sessions: 1,
    is_admin: false,
    history: [],
  };
  openAdmin('users');
  (await service.next('GET /api/admin/users?')).answer([boris]);
  await openCard('Борис');
  (await service.next('GET /api/admin/users/7')).answer(card);
  await press('Начислить или списать');
  const amount = await shown(() => $<HTMLInputElement>('[name="amount"]'));
  // The last character is the letter O, not a zero. Such a sum is refused in the dialog, which
  // stays open for a correction.
  amount.value = '300,5O';
  await press('Применить');
  await until(() => expect(words('.modal .error')).toContain('Введите сумму'));
  amount.value = '300,50';
  await press('Применить');
  const first = await service.next('POST /api/admin/users/7/balance');
  // The key is made by the client for this one payment, so its value can’t be known here, only
  // that it is a string.
  expect(first.body).toEqual({ amount: 300.5, comment: '', key: expect.any(String) });
  first.fail();
  // Nobody presses anything for this second request: it follows the lost one by itself. It carries
  // the same key and no sum, so it refers to the first payment and doesn’t order another.
  const second = await service.next('POST /api/admin/users/7/balance');
  expect(second.body).toEqual({ key: first.body?.key, late: true });
  second.answer({});
  await toasted('Готово');
  closeAllPages();
  // Leaves time for a delayed reload of the card. The count of 1 below is the request made when
  // the card was opened.
  await new Promise((done) => setTimeout(done, 400));
  expect(service.count('GET /api/admin/users/7')).toBe(1);
});

test('a ban takes its reason, even an empty one, and the switch; whoever turns back bans nobody', async () => {
  state.me = { id: 1, name: 'Илья', is_admin: true, staff_role: 'owner' };
  openAdmin('users');
  (await service.next('GET /api/admin/users?')).answer([{ id: 8, name: 'Борис', username: 'boris', balance: 0 }]);
  await openCard('Борис');
  const card = { id: 8, name: 'Борис', username: 'boris', balance: 0, history: [], sessions: 0, premium_until: 0 };
  (await service.next('GET /api/admin/users/8')).answer(card);
  await press('Заблокировать');
  // Cancelling must send nothing; the count at the end of the test would be 2 if it did.
  await press('Отмена');
  await until(() => expect($('.modal')).toBeNull());
  await press('Заблокировать');
  await press('Обнулить баланс');
  $$('.modal .btn').at(-1)!.click();
  // An empty reason is still an answer. `askReason` gives null only for cancelling, so a check for
  // any falsy value would wrongly drop this ban.
  expect((await service.next('POST /api/admin/users/8/ban')).body).toMatchObject({ banned: true, reason: '', reset_balance: true });
  expect(service.count('POST /api/admin/users/8/ban')).toBe(1);
});

test('a card comes again with what has changed, but not while its user answers a question or after they have left it', async () => {
  state.me = { id: 1, name: 'Илья', is_admin: true, staff_role: 'owner' };
  openAdmin('users');
  (await service.next('GET /api/admin/users?')).answer([{ id: 9, name: 'Борис', username: 'boris', balance: 0 }]);
  await openCard('Борис');
  const card = { id: 9, name: 'Борис', username: 'boris', balance: 0, history: [], sessions: 0, premium_until: 0 };
  (await service.next('GET /api/admin/users/9')).answer(card);
  await press('Выдать галочку');
  // The answer is held back until the dialog for the ban is open, so that the change is confirmed
  // in the middle of a question.
  const change = await service.next('POST /api/admin/users/9/verify');
  await press('Заблокировать');
  change.answer({});
  await toasted('Сохранено');
  // Long enough for a reload to have begun. The only request so far is the one that opened the
  // card, and the dialog is still there.
  await new Promise((done) => setTimeout(done, 400));
  expect([service.count('GET /api/admin/users/9'), !!$('.modal')]).toEqual([1, true]);
  await press('Отмена');
  // The reload was only put off: it comes once the dialog is closed. `verified` in its answer
  // turns the button into "Снять галочку".
  (await service.next('GET /api/admin/users/9')).answer({ ...card, verified: true });

  await press('Снять галочку');
  const late = await service.next('POST /api/admin/users/9/verify');
  // This time the card itself is closed before the answer comes, so the count stays at the two
  // earlier loads.
  await press('Закрыть');
  late.answer({});
  await new Promise((done) => setTimeout(done, 400));
  expect(service.count('GET /api/admin/users/9')).toBe(2);
});

test('a month of a plan beside a single one, and a browser without its brackets', () => {
  // The result is markup; tags are removed so that only the wording is compared. 199 is the price
  // of a single month.
  const said = (months: number, price: number) => String(monthly({ months }, price, 199)).replace(/<[^>]*>/g, '');
  // Three months at 499 make 166.33 a month, shown as 166, and save 16% against 3 × 199 = 597. At
  // exactly 597 nothing is said about a gain, and 649, or 216 a month, is marked as dearer.
  expect([said(1, 199), said(3, 499), said(3, 597), said(3, 649)]).toEqual([
    'Базовая цена — от неё считается выгода',
    '166 ₽ в месяц · выгода 16%',
    '199 ₽ в месяц',
    '216 ₽ в месяц · дороже помесячной!',
  ]);
  // Only the first pair of brackets is taken out, so "(a)" stays. Long texts are cut to 90
  // characters.
  expect(['Firefox (X11; Linux) Gecko (a)', 'x'.repeat(120)].map(deviceText)).toEqual(['Firefox Gecko (a)', 'x'.repeat(90)]);
});

test('a price that could not be loaded is not saved over, and goes out as it was typed once it is there', async () => {
  state.me = { id: 1, name: 'Илья', is_admin: true };
  // Answers the requests this test isn’t about. For the others it returns undefined, which leaves
  // them to `service.next`.
  service.always = ({ path }) => (path.endsWith('/stats') ? {} : path.endsWith('-fee') ? { fee: 7 } : undefined);
  openAdmin('prem');
  const plan = { key: 'm1', title: '1 месяц', months: 1, price: 199, old_price: null, badge: '', enabled: true };
  (await service.next('GET /api/admin/premium-prices')).answer({ plans: [plan], defaults: {} });
  (await service.next('GET /api/admin/boost-price')).answer({ error: 'Сервис не отвечает' }, 502);
  const part = await shown(() => $$('.adm-block').find(({ textContent }) => textContent?.includes('Сервис не отвечает')));
  // The block that failed offers neither a field nor a button to save, so no invented price can
  // overwrite the real one.
  expect($('[data-act="save"], input', part)).toBeNull();
  $('[data-act="again"]', part)!.click();
  (await service.next('GET /api/admin/boost-price')).answer({ price: 5, days: 60, max: 1000 });
  // Searched within the same `part`: a retry fills the block in place and leaves its neighbours
  // alone.
  const price = await shown(() => $<HTMLInputElement>('[name="price"]', part));
  expect(price.value).toBe('5');
  price.value = '4,50';
  $('[data-act="save"]', part)!.click();
  // The comma typed above arrives as the number 4.5, together with the days and the limit that
  // were loaded.
  expect((await service.next('POST /api/admin/boost-price')).body).toMatchObject({ price: 4.5, days: 60, max: 1000 });
});

// In each row: the tab, the start of the request that fails, and words from another block of that
// tab which must stay readable.
test.each([
  ['home', 'GET /api/admin/charts', 'Быстрые действия'],
  ['sys', 'GET /api/admin/backups', 'Нет блокировок'],
  ['prem', 'GET /api/admin/emoji-fee', 'Цена одного голоса'],
  ['more', 'GET /api/admin/broadcasts', 'Также в общий чат'],
])('on the tab "%s", what can’t be loaded stands alone with "Повторить"', async (key, broken, other) => {
  state.me = { id: 1, name: 'Илья', is_admin: true };
  const answers: Record<string, unknown> = { ipbans: [], broadcasts: [], 'premium-prices': { plans: [], defaults: {} } };
  const isBroken = ({ method, path }: { method: string; path: string }) => `${method} ${path}`.startsWith(broken);
  // The failing request is left open for the test to answer. The rest are answered by the last
  // part of their path, with an empty object where nothing is listed.
  service.always = (request) => (isBroken(request) ? undefined : (answers[request.path.split('/').at(-1)!] ?? {}));
  openAdmin(key);
  (await service.next(broken)).answer({ error: 'Сломалось' }, 500);
  // The failed block may stand before or after the other one, so both orders match. `words` has
  // turned line breaks into spaces, which `.` needs to reach across.
  await until(() => expect(words('.adm')).toMatch(new RegExp(`${other}.*Сломалось|Сломалось.*${other}`)));
  expect($$('.adm [data-act="again"]')).toHaveLength(1);
  await press('Повторить');
  await service.next(broken);
  // The repeated request is still unanswered here, and the other block must not vanish while it is
  // awaited.
  expect(words('.adm')).toContain(other);
});

test('who has read far into a list stays there when news come; a decision shows nothing beneath another chip', async () => {
  state.me = { id: 1, name: 'Соня', staff_role: 'moderator' };
  openAdmin();
  const some = (from: number, count: number) => Array.from({ length: count }, (_, i) => report(from + i));
  (await service.next('GET /api/admin/reports?status=open')).answer(some(1, 50));
  await shown(() => $('.adm-req'));
  // Scrolls again on every try, because the list may still be growing, and looks for the request
  // for what follows report 50. Taking it out of `service.open` keeps it from being found a second
  // time.
  const more = await until(async () => {
    const scroller = $('.adm > .page-body')!;
    scroller.scrollTop = scroller.scrollHeight;
    const at = service.open.findIndex(({ path }) => path.includes('after=50'));
    if (at < 0) throw new Error('not at the end yet');
    return service.open.splice(at, 1)[0];
  });
  more.answer(some(51, 10));
  await shown(() => $('.remote-end:empty'));
  bus.emit('ws:admin', { kind: 'report', counts: { reports: 61 } });
  // The list is asked for at its loaded length, 50 + 10 = 60. A request for the first page alone
  // would shorten it under the reader.
  (await service.next('GET /api/admin/reports?status=open&count=60')).answer(some(1, 61));

  await shown(() => $('.adm-req [data-act="apply"]')).then((button) => button.click());
  const decision = await service.next('POST /api/admin/reports/');
  // The chip is changed while the decision is still on its way. Its answer may show a toast but
  // must not draw cards of the earlier list here.
  await press('Решённые');
  decision.answer({ done: [] });
  await toasted('Готово: без действий');
  expect($$('.adm-req')).toHaveLength(0);
});

test('packs whose import got no answer are sent under the same key, though their file lies elsewhere now', async () => {
  state.me = { id: 1, name: 'Илья', is_admin: true, staff_role: 'owner' };
  let uploads = 0;
  const sending = vi.spyOn(XMLHttpRequest.prototype, 'send').mockImplementation(function (this: XMLHttpRequest) {
    Object.defineProperties(this, { status: { value: 200 }, responseText: { value: `{"url":"/uploads/${++uploads}"}` } });
    this.onload?.(new ProgressEvent('load'));
  });
  openAdmin('stk');
  (await service.next('GET /api/admin/stickers')).answer([]);
  // The name, content and `lastModified` are the same both times, so the second choice can be
  // recognised as the same file.
  const take = async () => {
    await press('Загрузить наборы');
    await choose(new File(['x'], 'packs.zip', { lastModified: 5 }));
    await press('Загрузить');
    return service.next('POST /api/admin/stickers/import');
  };
  const first = await take();
  // A 504 comes from a gateway and leaves open whether the packs were imported.
  first.answer({ error: 'Шлюз молчит' }, 504);
  await toasted('Шлюз молчит');
  // Without this wait, the second round could press buttons in the dialog that is about to close.
  await until(() => expect($('.modal')).toBeNull());
  const second = await take();
  expect([first.body?.url, second.body?.url]).toEqual(['/uploads/1', '/uploads/2']);
  // Also checks that the key is a string, since two missing keys would be equal as well.
  expect(['string', second.body?.key]).toEqual([typeof first.body?.key, first.body?.key]);
  sending.mockRestore();
});

test('what somebody else publishes is shown at once, and what is being filled in stays', async () => {
  state.me = { id: 1, name: 'Илья', is_admin: true, staff_role: 'owner' };
  openAdmin('app');
  const release = (version_code: number) => ({ version_code, version_name: `1.8.${version_code}`, url: '/a.apk', size: 5 });
  (await service.next('GET /api/app/latest')).answer(release(4));
  const notes = await shown(() => $<HTMLTextAreaElement>('.adm [name="changelog"]'));
  notes.value = 'Что нового';
  bus.emit('ws:app_update', release(5));
  (await service.next('GET /api/app/latest')).answer(release(5));
  // An exact list: the new version takes the place of the old one and isn’t added beside it.
  await until(() => expect($$('.adm-release b').map(({ textContent }) => textContent)).toEqual(['Версия 1.8.5 (5)']));
  // The very same element, not a copy with the same text, so the cursor and selection aren’t lost
  // either.
  expect($('.adm [name="changelog"]')).toBe(notes);
});

test('a ticket: pictures are seen, an answer that was begun stays, and a tap meant to close doesn’t open again', async () => {
  state.me = { id: 1, name: 'Тимур', staff_role: 'support' };
  openAdmin();
  const user = { id: 7, name: 'Аня', username: 'anya' };
  (await service.next('GET /api/admin/support?')).answer([{ user, last_text: 'Вот', last_at: Date.now(), unread: 1 }]);
  const album = {
    type: 'album',
    media: {
      items: [
        { type: 'image', url: '/uploads/a.jpg' },
        { type: 'image', url: '/uploads/b.jpg' },
      ],
    },
    text: 'Вот',
  };
  // The messages cover what a ticket can hold: an album, a film, and files that are a picture, a
  // document and a picture with `virus` set. Their ids are their positions, from 0.
  const ticket = (status: string) => ({
    ticket: { user, status },
    messages: [
      album,
      { type: 'video', media: { url: '/uploads/c.mp4' } },
      { type: 'file', media: { url: '/uploads/d.png', name: 'd.png', mime: 'image/png' } },
      { type: 'file', media: { url: '/uploads/e.pdf', name: 'Чек.pdf', mime: 'application/pdf' } },
      { type: 'file', media: { url: '/uploads/f.png', name: 'f.png', mime: 'image/png', virus: 'Worm' } },
    ].map((message, id) => ({ ...message, id, chat_id: 2, sender: user, created_at: 1 })),
    bot_id: 9,
  });
  // Every opening loads the ticket again, so each call needs its own answer.
  const enter = async () => {
    await openCard('Аня');
    (await service.next('GET /api/admin/support/7')).answer(ticket('open'));
    await shown(() => $('.adm-ticket .msg'));
    return $<HTMLTextAreaElement>('.adm-ticket textarea')!;
  };
  const leave = async () => {
    $('.adm-ticket [data-back]')!.click();
    await until(() => expect($('.adm-ticket')).toBeNull());
  };
  write(await enter(), 'Сейчас посм');
  const seen = $$('.adm-ticket .msg [data-act]').map(({ dataset: { act, id, type } }) => (act === 'look' ? `${id} ${type}` : act));
  // A picture sent as a file can be looked at like any other. The PDF can’t, and neither can
  // f.png: its `virus` mark outweighs its image type.
  expect(seen).toEqual(['/uploads/a.jpg image', '/uploads/b.jpg image', '/uploads/c.mp4 video', '/uploads/d.png image', 'file', 'file']);
  expect(words('.adm-ticket .msg:nth-child(4)')).toContain('📎 Чек.pdf');
  await leave();
  expect((await enter()).value).toBe('Сейчас посм');
  // The ticket is opened again before the answer to the message has arrived.
  $('.adm-ticket .send')!.click();
  await leave();
  // Text that has been sent is no longer a draft, even while its request is unanswered. Otherwise
  // it could be sent twice.
  expect((await enter()).value).toBe('');

  // Another staff member closes the ticket at the same moment.
  bus.emit('ws:support', { user_id: 7 });
  (await service.next('GET /api/admin/support/7')).answer(ticket('closed'));
  await toasted('Обращение закрыто');
  await tap($('.adm-ticket [data-act="close"]')!);
  // The one request counted is the message sent above. The tap came just after the ticket had been
  // closed by somebody else, when the same button would reopen it, so it sends nothing.
  expect(service.count('POST /api/admin/support/7')).toBe(1);

  // Losing the role closes the ticket that is open, not just the list behind it.
  state.me = { id: 1, name: 'Тимур' };
  bus.emit('me:changed');
  await until(() => expect($('.adm-ticket')).toBeNull());
});

test('another role brings its tabs into the panel that is open, and takes what isn’t one’s own any more', async () => {
  state.me = { id: 1, name: 'Тимур', staff_role: 'support' };
  openAdmin();
  // Changes the role the way the app learns of it: first the state, then the event, whose
  // listeners read the state.
  const become = (staff_role: 'moderator' | 'support' | undefined) => {
    state.me = { id: 1, name: 'Тимур', staff_role };
    bus.emit('me:changed');
  };
  become('moderator');
  expect(words('.adm-nav')).toContain('Жалобы');
  // A new tab doesn’t pull the user away from the one they are on.
  expect(words('.adm-nav .active')).toBe('Поддержка');
  await press('Жалобы');
  // The open tab is the one being taken away, so the panel closes, although the support tab would
  // still be allowed.
  become('support');
  await until(() => expect($('.adm')).toBeNull());
});
