/*
 * Runs the page where an owner edits one bot. A loaded record goes through `draw`, which keeps it
 * in `bot` and repaints, while the figures and the script's status are fetched separately into
 * boxes of their own. Clicks reach the table `acts` by name, and edits made there go through
 * `save`, which queues them, sends them and draws a freshly loaded record before the next one
 * starts. Events from other windows reload the same view.
 */
import { LENGTHS } from '#common/limits';
import type { Bot, BotChange, WebhookTest } from '#common/records/bots';
import { scriptStatus } from '#components/hoststatus';
import { pickUsers } from '#components/pickers';
import { ApiError, api } from '#core/api';
import { latest } from '#core/async';
import { bus } from '#core/bus';
import { upload } from '#core/net/upload';
import { inTurn } from '#core/wishes';
import { type Act, busy, onActs } from '#kit/actions';
import { copyText } from '#kit/clipboard';
import { confirmDlg, modal } from '#kit/dialog';
import { during } from '#kit/during';
import { $, fill, h, html } from '#kit/html';
import { page } from '#kit/pages';
import { redraw } from '#kit/redraw';
import { remote } from '#kit/remote';
import { toast } from '#kit/toast';
import { openDevStudio, openPrivate, openWebApp } from '#screens';
import { checkBot } from './answers';
import { prompt2 } from './ask';
import { openBotStats, statsCard } from './audience';
import { openBroadcast } from './broadcast';
import { askCommand, askMenu, dropped, raised } from './commands';
import { openDocs } from './docs';
import { botParts } from './parts';
import { pickCover, pickFace } from './pictures';
import './bots.css';

/** Texts that the owner can edit: the sheet's title and the greatest length. */
const FIELDS = {
  name: ['Имя бота', LENGTHS.bot],
  description: ['Что умеет бот', LENGTHS.about],
  about: ['О боте', LENGTHS.botAbout],
  webhook: ['Webhook URL', LENGTHS.webAddress],
  inline_placeholder: ['Подсказка inline-режима', LENGTHS.inlineHint],
} as const;

/** A change, or a function that makes it from the bot's latest record. */
type Change = BotChange | ((bot: Bot) => BotChange);

/** The page of one of the user's bots. `fresh` welcomes a newly created one. */
export function botPage(id: number, onChange: () => void, fresh = false): void {
  // Base of the requests below: the record itself, and its script, token, transfer and webhook
  // test.
  const path = `/api/mybots/${id}`;
  const body = h(html`<div class="page-body bot-page"></div>`);
  const { el, signal, close } = page({ title: 'Бот', body });
  let bot: Bot;
  // Set once a record has been drawn. It tells a bot that vanished while its page was open from
  // one that never loaded.
  let known = false;
  // Toggled by the `show` button and handed to `botParts`. Each new record sets it back to false.
  let shown = false;

  // Needs `bot`, so it can't run before the first `draw`.
  const paint = () => redraw(body, botParts(bot, { fresh, shown }));
  // The box is looked up anew each time, and exists only after the first `paint`.
  const showStats = () => statsCard($('[data-keep="stats"]', body)!, bot, signal);
  const draw = (answer: Bot) => {
    bot = answer;
    known = true;
    shown = false;
    $('.page-head > .title', el)!.textContent = bot.name;
    paint();
    // The figures don't depend on the bot's record.
    if (!$('.bot-figures', body)) showStats();
    // Not awaited: the status fills its line later, and the page doesn't wait for it.
    void showStudio();
  };
  // Each call of `begin` outdates the earlier ones, so `current()` is true only for the latest.
  const begin = latest();
  const tellStatus = (info: { status?: string; error?: string }) => {
    const line = $('[data-keep="studio"]', body);
    if (line) fill(line, scriptStatus(info));
  };
  // The status is an extra: if the request fails, the line stays as it is and no error is shown.
  const showStudio = async () => {
    const current = begin();
    const info = await api.get<{ status?: string; error?: string }>(`${path}/script`, { signal }).catch(() => null);
    if (info && current()) tellStatus(info);
  };
  // The event reaches the page for all bots, hence the comparison. Calling `begin` discards a
  // status request still under way, whose answer could be older than this event.
  const onStatus = ({ bot_id, ...info }: { bot_id: number; status: string; error: string }) => {
    if (bot_id !== id) return;
    begin();
    tellStatus(info);
  };
  bus.on('ws:bothost:status', onStatus, { signal });
  const load = async (): Promise<Bot> => {
    try {
      return await api.get(path, { as: checkBot, signal });
    } catch (error) {
      // The bot has been deleted or given away since the page opened.
      if (known && error instanceof ApiError && error.status === 404) close();
      // The error is passed on even when the page closes, because `save` and `remote` both need to
      // know that no record came.
      throw error;
    }
  };
  const view = remote<Bot>(body, {
    load,
    draw,
    waits: html`<span class="spin"></span>`,
    signal,
  });
  // Another window may have changed the bot, and changes made here are based on the record on screen.
  for (const change of ['ws:mybots', 'resync'] as const) bus.on(change, () => void view.reload(), { signal });

  // Changes to one bot run one after another under the name `bot 9`, for example. If the request
  // is refused, the promise rejects before the toast, and a sheet that waits for it stays open
  // with the text.
  const save = (change: Change, done = 'Сохранено') =>
    inTurn(`bot ${id}`, async () => {
      // A function is called only when its turn comes, so it sees the record left by the change
      // before it. With the commands start and now, raising now sends now, start; dropping start
      // right after that then sends just now.
      const wanted = typeof change === 'function' ? change(bot) : change;
      // A new list replaces the whole old one, so the list it was based on goes along in `seen`.
      await api.patch(path, wanted.commands ? { ...wanted, seen: { commands: bot.commands } } : wanted);
      toast(done);
      onChange();
      // The next change has to be based on this one's result, not on an older answer that is still on its way.
      view.forget();
      // Waiting for `draw` keeps the queue closed until `bot` is up to date. If loading fails, the
      // view's own reload takes over, since the change itself has been saved.
      await load().then(draw, () => view.reload());
    });
  // The picture is uploaded first, and the bot's record then gets only its address. Without a
  // picture, nothing is sent.
  const sendPicture = async (picture: Blob | null, key: 'avatar' | 'cover', name: string, done: string) => {
    if (!picture) return;
    await during('Загрузка…', async () => {
      const { url } = await upload(picture, name, undefined, signal);
      await save({ [key]: url }, done);
    });
  };
  const leave = (said: string) => {
    toast(said);
    onChange();
    close();
  };

  // Handlers by the name in `data-act`. They may return a promise, which `busy` waits for below.
  const acts: Record<string, (element: HTMLElement) => unknown> = {
    cover: async () => sendPicture(await pickCover(), 'cover', 'cover.jpg', 'Шапка обновлена'),
    avatar: async () => sendPicture(await pickFace(), 'avatar', 'bot.jpg', 'Фото обновлено'),
    uncover: async () => (await confirmDlg('Убрать шапку?', '', 'Убрать', true)) && save({ cover: null }, 'Шапка убрана'),
    chat: () => openPrivate(id),
    copy: () => copyText(bot.token, 'Токен скопирован'),
    // The button's `data-id` has to be a key of `FIELDS`, which is also the name of the field that
    // is sent.
    field({ dataset }) {
      const key = dataset.id as keyof typeof FIELDS;
      const [title, max] = FIELDS[key];
      const more =
        key === 'webhook' ? { label: 'https://example.org/bot', plain: true } : { lines: key === 'description' || key === 'about' };
      prompt2({ title, value: bot[key], max, ...more }, (text) => save({ [key]: text }));
    },
    // The list is passed as a function, so the sheet can compare with the commands of the moment
    // and not with those from when it opened.
    add: () =>
      askCommand(
        () => bot.commands,
        (command) => save(({ commands }) => ({ commands: [...commands, command] }), 'Команда добавлена'),
      ),
    raise: ({ dataset }) => save(({ commands }) => ({ commands: raised(commands, dataset.id!) }), 'Порядок изменён'),
    drop: ({ dataset }) => save(({ commands }) => ({ commands: dropped(commands, dataset.id!) }), 'Команда удалена'),
    menu: () => askMenu(bot, (menu) => save({ menu }, menu ? 'Кнопка меню сохранена' : 'Меню снова показывает команды')),
    app: () => openWebApp({ botId: id, source: 'profile' }),
    unmenu: () => save({ menu: null }, 'Меню снова показывает команды'),
    // The new value and the message both come from the record on screen at the click, so they
    // agree with each other.
    inline: () =>
      save({ inline: !bot.inline }, bot.inline ? 'Inline-режим выключен' : 'Inline-режим включён — бот получит обновления inline_query'),
    stats: () => openBotStats(bot),
    cast: () => openBroadcast(bot),
    studio: () =>
      openDevStudio(bot, () => {
        // The callback can run after this page has closed; the figures are then left alone.
        void view.reload();
        // By trying the bot in its chat, the owner has changed its figures.
        if (!signal.aborted) showStats();
      }),
    test: () => testWebhook(path),
    // The old token stops working at once, so the owner is asked first. The reload puts the new
    // one into `bot`, where `copy` reads it.
    async token() {
      const text = 'Старый токен сразу перестанет работать — обновите его на своём сервере.';
      if (!(await confirmDlg('Выпустить новый токен?', text, 'Выпустить', true))) return;
      const { token } = await api.post<{ token: string }>(`${path}/token`);
      // If the browser doesn't allow copying, the page shows the new token.
      if (!(await copyText(token, 'Новый токен скопирован'))) toast('Новый токен выпущен');
      await view.reload();
    },
    async give() {
      // Closing the picker without a choice gives an empty list here, and the transfer ends
      // quietly.
      const [heir] = (await pickUsers({ title: 'Кому передать бота?', multiple: false })) ?? [];
      if (!heir) return;
      if (heir.is_bot) return toast('Выберите человека, а не бота');
      const text = `Владельцем станет ${heir.name}. Токен будет выпущен заново, webhook сброшен. Отменить нельзя.`;
      if (!(await confirmDlg(`Передать @${bot.username}?`, text, 'Передать', true))) return;
      await api.post(`${path}/transfer`, { to_user_id: heir.id });
      // The bot now belongs to someone else, so the page closes instead of reloading a record it
      // can no longer get.
      leave('Бот передан');
    },
    async delete() {
      if (!(await confirmDlg(`Удалить @${bot.username}?`, 'Бот и его логин будут удалены навсегда.', 'Удалить', true))) return;
      await api.del(path);
      leave('Бот удалён');
    },
    docs: openDocs,
  };
  // `busy` gets the clicked element and the whole run of its handler, including the dialogs.
  // `show` stands apart because it only repaints, without a request.
  onActs(body, {
    ...Object.fromEntries(
      Object.entries(acts).map(([name, act]): [string, Act] => [name, (element) => void busy(element, async () => act(element))]),
    ),
    show() {
      shown = !shown;
      paint();
    },
  });
}

/** Sends a test request to the bot's webhook and shows the result. */
async function testWebhook(path: string): Promise<void> {
  // A webhook that fails is a normal answer with `ok` false, shown with its error or else its
  // status code. Only a failed request to the service itself rejects.
  const { ok, status, ms, error } = await during('Проверяем…', () => api.post<WebhookTest>(`${path}/webhook/test`));
  await modal({
    title: ok ? 'Webhook работает ✓' : 'Webhook не отвечает',
    text: ok ? `Сервер ответил ${status} за ${ms} мс.` : error || `Код ответа: ${status}`,
    buttons: [{ label: 'OK', cls: 'primary' }],
  });
}
