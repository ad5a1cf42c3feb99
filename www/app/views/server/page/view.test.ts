/*
 * Tests the server's page as a whole, from openChat onwards: which channel opens, the rules, live
 * changes, voice calls and categories. A test adjusts `data`, and `answer` gives it to the next
 * request for the server, while service.always replies to the other paths by itself. The window is
 * 1200 wide at first, so the server lies beside the conversations. Chats and localStorage outlive
 * a page, which is why they are tidied after each test.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { CallParticipant, Chat, Message } from '#common/types';
import { bus } from '#core/bus';
import { type RunningGroupCall, running } from '#core/calls';
import { removeChat } from '#core/chats/chats';
import { service } from '#core/standin';
import { state } from '#core/state';
import { $, $$ } from '#kit/html';
import { closeAllPages, closeSide, stack } from '#kit/pages';
import { freshApp, press, shown, toasted } from '#kit/testing';
import { openChat } from '#screens';
import '../start';
import type { ServerChannel, ServerData } from '#common/records/server';

/**
 * Channel 4 is muted, which the test of categories relies on.
 */
const CHAT: Chat = { id: 7, type: 'group', title: 'Маяк', member: true, server: true, forum: true, muted_topics: [4] };
/**
 * An ordinary chat, for going elsewhere while the server is loading.
 */
const OTHER: Chat = { id: 8, type: 'group', title: 'Причал', member: true };

/**
 * Id 0 makes the general channel, and positions follow the ids.
 */
const channel = (id: number, title: string, more: Partial<ServerChannel> = {}): ServerChannel => ({
  id,
  title,
  general: !id,
  kind: 'text',
  category: null,
  position: id + 1,
  overwrites: null,
  ...more,
});
/**
 * Lies in topic 3, so a link to it has to lead to «погода».
 */
const message: Message = { id: 50, chat_id: 7, topic_id: 3, type: 'text', text: 'Туман', created_at: 1, sender: { id: 5, name: 'Борис' } };

/**
 * Built anew before each test, so a test may change it freely.
 */
let data: ServerData;
/**
 * Titles of the open conversations; `rows` below gives the channels listed on the server's page.
 */
const titles = () => $$('.page .peer .title').map(({ textContent }) => textContent?.trim());
const rows = () => $$('.srv-row .name').map(({ textContent }) => textContent);

beforeEach(() => {
  freshApp('<main class="tabs"></main>');
  document.documentElement.dataset.tab = 'chats';
  vi.stubGlobal('innerWidth', 1200);
  state.me = { id: 1, name: 'Аня' };
  state.chats.set(7, CHAT);
  state.chats.set(8, OTHER);
  data = {
    chat: CHAT,
    categories: ['Вахта', 'Пусто'],
    roles: [],
    category_overwrites: {},
    online: 1,
    members_count: 2,
    events: { count: 0, live: null },
    catalog: { listed: false },
    channels: [channel(0, 'общий'), channel(3, 'погода', { category: 'Вахта' })],
  };
  // The narrow search for one message is tested before the general path, which would match it too.
  // Undefined leaves a request for the server to be answered by the test.
  service.always = ({ path }) => {
    if (path.includes('/messages?around=50&limit=1')) return [message];
    if (path.includes('/messages')) return [];
    return path.startsWith('/api/servers/7') ? undefined : {};
  };
});

afterEach(() => {
  closeAllPages();
  closeSide(true);
  removeChat(7);
  bus.emit('chat_removed', 7);
  bus.emit('page:end');
  // A remembered channel would otherwise open by itself in the next test.
  localStorage.removeItem('srv_last_7');
});

/**
 * Reads `data` when the request arrives, so changes made before that are included.
 */
const answer = async () => (await service.next('GET /api/servers/7')).answer(data);

test('beside the channels, the one that was read last opens by itself, unless the user has gone elsewhere meanwhile', async () => {
  await openChat(7);
  await openChat(8);
  // The record arrives after the user has gone to the other chat, so the channels are listed but
  // none opens.
  await answer();
  await shown(() => $('.srv-row'));
  expect(titles()).toEqual(['Причал']);

  await press('погода');
  await vi.waitFor(() => expect(titles()).toContain('погода'));
  closeSide(true);
  // Closing the panel also closes the conversations opened from it.
  expect(stack.length).toBe(0);

  await openChat(7);
  await answer();
  // The channel pressed earlier opens now, not the general one.
  await vi.waitFor(() => expect(titles()).toEqual(['погода']));
  expect($('.srv-ch.active .name')?.textContent).toBe('погода');
});

test('before the rules are accepted no channel opens; the tick outlasts a change', async () => {
  // Set aside, because the record has no channels until the rules are accepted.
  const channels = data.channels;
  Object.assign(data, { rules: { welcome: '', text: 'Не свистеть', image: null }, rules_pending: true, channels: [] });
  await openChat(7);
  await answer();
  const enter = await shown(() => $<HTMLButtonElement>('.srv-gate .btn'));
  expect(enter.disabled).toBe(true);
  $<HTMLInputElement>('.srv-gate input')!.click();
  // Makes the page load again; the rules stay the same, so the gate must survive the redraw.
  bus.emit('ws:topics:changed', { chat_id: 7 });
  await answer();
  await vi.waitFor(() => expect(service.open).toEqual([]));
  // The button is still the same element in the document, and still enabled.
  expect([enter.isConnected, enter.disabled, titles()]).toEqual([true, false, []]);

  enter.click();
  enter.click();
  const asked = await service.next('POST /api/servers/7/rules/accept');
  // Two quick clicks lead to one request.
  expect(service.open).toEqual([]);
  Object.assign(data, { rules_pending: false, channels });
  asked.answer({ ok: true });
  await answer();
  // Nothing has been read yet, so the general channel opens.
  await vi.waitFor(() => expect(titles()).toEqual(['общий']));
  expect(rows()).toEqual(['общий', 'погода']);
});

test('a link to a message opens its channel at the message, beside the server', async () => {
  await openChat(7, null, { jumpTo: 50 });
  await answer();
  await vi.waitFor(() => expect(titles()).toEqual(['погода']));
  // The channel's messages are requested around the linked one exactly once; the search that finds
  // its topic isn't counted, as it names none.
  await vi.waitFor(() => expect(service.log.filter((line) => line.includes('topic=3') && line.includes('around=50'))).toHaveLength(1));
  expect($('.side-panel.srv')).not.toBeNull();
  // The server is already in the panel, so opening it again adds no page.
  await openChat(7);
  await answer();
  expect([titles(), $$('.srv').length]).toEqual([['погода'], 1]);
});

test('the slower of two answers changes nothing, nor what frames told after it was asked for', async () => {
  // A voice channel's call goes by the negated channel id, hence the -6 in the frames below.
  data.channels.push(channel(6, 'рубка', { kind: 'voice', voice: null }));
  await openChat(7);
  await answer();
  await shown(() => $('.srv-row'));
  // Two resyncs leave two requests open at once, to be answered in reverse order.
  bus.emit('resync');
  const slow = await service.next('GET /api/servers/7');
  bus.emit('resync');
  const quick = await service.next('GET /api/servers/7');
  const boris: CallParticipant = { id: 5, name: 'Борис', muted: true };
  // Comes after both requests, so neither answer may undo it, though both say that the channel is
  // empty.
  bus.emit('ws:gcall:state', { chat_id: -6, state: { count: 3, participants: [boris] } });
  quick.answer({ ...data, channels: [...data.channels, channel(9, 'новый')] });
  await vi.waitFor(() => expect(rows()).toContain('новый'));
  // Lacks channel 9: the quick answer had a list of its own, and `data` wasn't changed.
  slow.answer(data);
  // There is no event to wait for when nothing should happen, so a late redraw gets 50 ms to show
  // itself.
  await new Promise((done) => setTimeout(done, 50));
  expect(rows()).toContain('новый');
  // Three are in the call and one is known by name, which leaves 2.
  expect($('.srv-in')?.textContent).toMatch(/Борис\s+и ещё 2/);

  // His microphone is muted, so he doesn't count as speaking.
  bus.emit('ws:gcall:speak', { chat_id: -6, user_id: 5, on: true });
  expect($('.srv-who')?.classList.contains('speaking')).toBe(false);
});

test('a voice call has its bar in the page of the server as long as that is in sight, however a tablet is turned', async () => {
  running.group = { chatId: -6, title: 'рубка' } as RunningGroupCall;
  await openChat(7);
  await answer();
  await vi.waitFor(() => expect(titles()).toEqual(['общий']));
  // Resizes the window and tells whether the root element has the class of the voice bar.
  const turnTo = (width: number) => {
    vi.stubGlobal('innerWidth', width);
    dispatchEvent(new Event('resize'));
    return document.documentElement.matches('.srv-voicebar');
  };
  // At 800 the open conversation hides the server's page; at 1200 they are side by side again.
  expect([turnTo(800), turnTo(1200)]).toEqual([false, true]);
  running.group = null;
  bus.emit('gcall:changed');
  // With the call over, even the wide layout has no bar.
  expect([turnTo(1200), $('.srv-voice')?.hidden]).toEqual([false, true]);
});

test('a closed category still shows what goes on in it; only managers see an empty one', async () => {
  const inside = { category: 'Вахта' };
  // Channel 6 names a category that doesn't exist, and must still be listed.
  data.channels = [
    ...[channel(0, 'общий'), channel(3, 'погода', inside), channel(4, 'тихий', { ...inside, unread: 150 })],
    ...[
      channel(5, 'рубка', { ...inside, kind: 'voice', voice: { count: 1, participants: [] } }),
      channel(6, 'чужой', { category: 'Нет такой' }),
    ],
  ];
  await openChat(7);
  await answer();
  await shown(() => $('.srv-row'));
  // Channels without a known category come first, then those of «Вахта».
  expect(rows()).toEqual(['общий', 'чужой', 'погода', 'тихий', 'рубка']);
  // «Пусто» has no channels, and this record gives no right to manage them.
  expect($$('.srv-cat .name').map(({ textContent }) => textContent)).toEqual(['Вахта']);
  await press('Вахта');
  // Once closed, the category hides only «погода»: «тихий» has unread messages and somebody is in
  // «рубка».
  expect(rows()).toEqual(['общий', 'чужой', 'тихий', 'рубка']);
  // Muted channels aren't highlighted.
  expect([$('.srv-cat i'), $('.srv-ch.unread')]).toEqual([null, null]);
  // 150 unread messages are capped in the badge.
  expect($('.srv-ch .badge.muted')?.textContent).toBe('99+');
  // Opens the category again, leaving it as it was found.
  await press('Вахта');
});

test('a channel for adults asks once, until the user signs out', async () => {
  data.channels.push(channel(5, 'трюм', { nsfw: true }));
  await openChat(7);
  await answer();
  await vi.waitFor(() => expect(titles()).toEqual(['общий']));
  await press('трюм');
  await press('Отмена');
  expect(titles()).toEqual(['общий']);
  // Declining isn't remembered, so the question comes again.
  await press('трюм');
  await press('Мне есть 18');
  await vi.waitFor(() => expect(titles()).toEqual(['трюм']));
  // Consent is stored for each channel separately.
  expect(localStorage.nsfw_ok_5).toBe('true');
  // Signing out must forget it, so that the next user is asked anew.
  bus.emit('page:end');
  expect(localStorage.nsfw_ok_5).toBeUndefined();
});

test('what fails to load says so; who was sent away sees the server no longer', async () => {
  await openChat(7);
  // A failed first load has to offer a retry, which then fills the page as usual.
  (await service.next('GET /api/servers/7')).fail();
  await press('Повторить');
  await answer();
  await shown(() => $('.srv-row'));
  // The removal arrives while the page is open: it must close and say why.
  bus.emit('chat_removed', 7);
  await toasted('Сервер недоступен');
  await vi.waitFor(() => expect($('.srv')).toBeNull());
});
