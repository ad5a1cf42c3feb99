/*
 * Provides the sheets for creating and editing a server's channel, along with deleting and moving
 * one. Creating hands the new channel back through a promise, so a caller can go on with it. The
 * editor follows the chat while it is open: fresh values flow into the form, and saving sends only
 * the fields the user touched, so another manager's edits are not overwritten. The «closed» switch
 * is saved apart from the rest through `setTopic`. After a change the server is reloaded so that
 * its channel list is up to date.
 */
import { plural, quoted } from '#common/format';
import { LENGTHS } from '#common/limits';
import type { ChannelKind, ServerChannel } from '#common/records/server';
import { followChat } from '#components/followchat';
import { isTopic, setTopic } from '#components/topics';
import { api, requestKey } from '#core/api';
import { inTurn } from '#core/wishes';
import { onActs, showError } from '#kit/actions';
import { choices } from '#kit/choices';
import { confirmDlg } from '#kit/dialog';
import { bindForm, field, selectField } from '#kit/form';
import { $, type Html, html } from '#kit/html';
import { readyToType } from '#kit/overlays';
import { choiceRow, flip, row, switchRow } from '#kit/rows';
import { toast } from '#kit/toast';
import { haptic } from '#kit/touch';
import { takeOver, touched, touchedIn } from '#kit/touched';
import { formSheet } from '#kit/unsaved';
import { fetchServer, type ServerBase, saveLayout } from '../base';
import { channelMoved, isVoice, KIND } from './grouping';
import { numberField } from './numberfield';
import { channelTarget, openOverwrites } from './overwrites';

/** The field for a channel's category. An empty value stands for no category. */
const categoryField = ({ data }: ServerBase, chosen: string | null = null): Html =>
  selectField(
    'category',
    'Категория',
    [['', 'Без категории'], ...(data?.categories ?? []).map((name): [string, string] => [name, name])],
    chosen ?? '',
  );

/** Creates a channel. Resolves with null when the user closes the sheet. */
export function createChannel(server: ServerBase, category: string | null = null): Promise<ServerChannel | null> {
  // The promise settles in one of two places: with null in `onClose`, or with the channel at the
  // end of `submit`.
  return new Promise((resolve) => {
    let made: ServerChannel | null = null;
    let kind: ChannelKind = 'text';
    // Made once per sheet, so submitting again after a failure sends the same key rather than a
    // new one.
    const key = requestKey();
    const { el, close } = formSheet({
      title: 'Новый канал',
      full: true,
      body: html`
        <form class="form">
          <div class="actions" role="radiogroup" aria-label="Вид канала">
            ${Object.entries(KIND).map(([value, { icon, label, about }]) => choiceRow(value, label, value === kind, { icon, sub: about }))}
          </div>
          ${field('title', 'Название канала', { max: LENGTHS.channel })}
          ${field('about', 'Описание (необязательно)', { max: LENGTHS.channelAbout })}
          ${categoryField(server, category)}
        </form>`,
      foot: html`<button type="button" class="btn primary wide">Создать канал</button>`,
      onClose() {
        // `close` is also called after success, when `made` is already set. The promise is then
        // left for `submit` to resolve after the reload.
        if (!made) resolve(null);
      },
    });
    // The kind is not a form field, so it is kept in a variable that `submit` reads.
    choices($('[role="radiogroup"]', el)!, (value) => {
      kind = value as ChannelKind;
    });
    bindForm($<HTMLFormElement>('form', el)!, {
      button: $('.btn.primary', el),
      check: ({ title }) => ({ title: !title && 'Введите название' }),
      async submit({ title, about, category }) {
        // `category` here is the form's value and hides the function's parameter. The empty choice
        // is turned into null, meaning no category.
        const body = { title, kind, about, category: category || null, key };
        made = await api.post<ServerChannel>(`/api/servers/${server.chat.id}/channels`, body);
        close();
        haptic(20);
        toast('Канал создан');
        // A failed reload is only shown: the channel exists by now, so the promise must still
        // resolve with it.
        await server.reload().catch(showError);
        resolve(made);
      },
    });
    readyToType($('[name="title"]', el));
  });
}

/**
 * Zero, which stands for no limit, is not in this list and is added where the field is built.
 */
const LIMITS = [2, 3, 4, 5, 6, 8, 10, 15, 20, 25, 50, 99];
const people = (count: number): string => (count ? plural(count, 'человек', 'человека', 'человек') : 'Без ограничения');

const WAITS = [0, 5, 10, 15, 30, 60, 120, 300, 600, 900, 1800, 3600, 7200, 21600];
/**
 * Hours are tested before minutes, because whole hours also divide by 60: 7200 gives 2 hours, 600
 * gives 10 minutes and 15 stays in seconds. Zero is handled first, as it would pass the test for
 * hours.
 */
function wait(seconds: number): string {
  if (!seconds) return 'Выключен';
  if (seconds % 3600 === 0) return plural(seconds / 3600, 'час', 'часа', 'часов');
  return seconds % 60 === 0 ? plural(seconds / 60, 'минута', 'минуты', 'минут') : plural(seconds, 'секунда', 'секунды', 'секунд');
}

/**
 * The general channel has no description, 18+ switch, closed switch or deletion here, and a voice
 * channel has a member limit in place of slow mode. The save below has to follow the same
 * conditions as the form.
 */
export function editChannel(server: ServerBase, channel: ServerChannel): void {
  // Both numbers may be absent and then mean zero, the choice for no limit and for slow mode
  // switched off.
  const { id, general, title, about, category, nsfw, slowmode = 0, user_limit = 0, overwrites } = channel;
  const voice = isVoice(channel);
  const path = `/api/servers/${server.chat.id}/channels/${id}`;
  const { el, close, signal } = formSheet({
    title: 'Настройки канала',
    full: true,
    body: html`
      <form class="form">
        ${field('title', 'Название канала', { value: title, max: LENGTHS.channel })}
        ${!general && field('about', 'Описание', { value: about, max: LENGTHS.channelAbout })}
        ${categoryField(server, category)}
        ${voice ? numberField('user_limit', 'Лимит участников', LIMITS.concat(0), user_limit, people) : numberField('slowmode', 'Медленный режим', WAITS, slowmode, wait)}
        <div class="actions">
          ${!general && !voice && switchRow('flip', 'Только для администраторов', isTopic(channel, 'closed'), { id: 'closed', sub: 'Писать смогут только админы' })}
          ${!general && switchRow('flip', 'Канал 18+', !!nsfw, { id: 'nsfw', sub: 'Перед входом участник подтвердит, что ему есть 18' })}
          ${row('rights', `Права канала${overwrites ? ' · настроены' : ''}`, { icon: 'key' })}
          ${!general && row('remove', 'Удалить канал', { icon: 'trash', danger: true })}
        </div>
      </form>`,
    foot: html`<button type="button" class="btn primary wide">Сохранить</button>`,
  });
  // A switch that was not drawn is not found and counts as off.
  const isOn = (name: string): boolean => $(`[data-id="${name}"]`, el)?.ariaChecked === 'true';
  onActs(el, {
    flip: (element) => void flip(element),
    rights() {
      // This sheet closes before the rights open, so edits not yet saved in it are not sent.
      close();
      void openOverwrites(server, channelTarget(server, channel));
    },
    remove() {
      close();
      deleteChannel(server, channel).catch(showError);
    },
  });
  const form = $<HTMLFormElement>('form', el)!;
  // A channel without these numbers gets zeros, so that a limit removed by someone else also
  // reaches the form. If the channel is gone, the empty object leaves nothing to take over.
  const load = async () => {
    const now = (await fetchServer(server)).channels.find((one) => one.id === id);
    return now ? { ...now, slowmode: now.slowmode ?? 0, user_limit: now.user_limit ?? 0 } : {};
  };
  // Runs until the sheet's signal ends it.
  followChat(server.chat.id, load, (now) => takeOver(form, now), signal);
  bindForm(form, {
    button: $('.btn.primary', el),
    async submit({ title, about, category, slowmode, user_limit }) {
      // Only one of the two fields exists in the form, and its value is text, so it is converted
      // before sending.
      const count = voice ? { user_limit: Number(user_limit) } : { slowmode: Number(slowmode) };
      // Reduces the candidates to what the user touched. If only the title was changed, the body
      // is just the title, and a category changed elsewhere meanwhile stays. The general channel
      // leaves out the fields its form does not have.
      const body = touched(form, { title, category: category || null, ...count, ...(!general && { about, nsfw: isOn('nsfw') }) });
      // Noted before the requests below, since fresh data may reach the form while they run.
      const closed = touchedIn(form)('closed');
      // With nothing touched no request is made. The path is the key for `inTurn`, so saves of the
      // same channel share one queue.
      if (Object.keys(body).length) await inTurn(path, () => api.patch(path, body));
      // The copy carries the opposite of the wanted state as its present one, instead of whatever
      // `channel` held when the sheet opened.
      if (closed) await setTopic({ ...channel, closed: !isOn('closed') }, 'closed', isOn('closed'));
      close();
      toast('Сохранено');
      await server.reload();
    },
  });
}

/**
 * Voice channels get no warning about messages. Declining ends quietly, while a failed request
 * rejects, so callers have to handle the error as `remove` does.
 */
export async function deleteChannel(server: ServerBase, channel: ServerChannel): Promise<void> {
  const text = isVoice(channel) ? '' : 'Все сообщения канала будут удалены.';
  if (!(await confirmDlg(`Удалить канал ${quoted(channel.title)}?`, text, 'Удалить', true))) return;
  await api.del(`/api/topics/${channel.id}`);
  toast('Канал удалён');
  await server.reload();
}

/**
 * Only the id is taken from the channel; its place is looked up in the data that `saveLayout`
 * passes in, not in the object held by the caller.
 */
export const moveChannel = (server: ServerBase, { id }: ServerChannel, step: -1 | 1): Promise<boolean> =>
  saveLayout(server, (data) => channelMoved(data, id, step));
