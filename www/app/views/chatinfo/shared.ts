/*
 * Lists what was shared in a chat: pictures and videos in rows, files and recordings one by one.
 * Both lists get their messages page by page from `load`, which hides whether they come from the
 * service or from a secret chat's history. A tap opens the viewer or the file, or plays the sound
 * in the list. Each list keeps a little state between calls: the pictures left over from a page,
 * or the one current sound. The pane's signal ends requests and playback.
 */
import { dur, fsize } from '#common/format';
import { PER_PAGE } from '#common/limits';
import { filesOf, isKind } from '#common/messages/content';
import { SHARED } from '#common/messages/kinds';
import { straight } from '#common/messages/plaintext';
import { parseName } from '#common/trackname';
import type { AlbumItem, Chat, Message, MessageType, PictureMedia } from '#common/types';
import { mayOpen, openFile } from '#components/files';
import { ACROSS, inRows, shotsRow } from '#components/shots';
import * as answers from '#core/answers';
import { api } from '#core/api';
import { type Html, html } from '#kit/html';
import { type IconName, icon } from '#kit/icons';
import { type Page, pageBefore, remoteList } from '#kit/remotelist';
import { emptyState } from '#kit/states';
import { toast } from '#kit/toast';
import { Sound } from '#media/sound';
import { openViewer, type ViewerItem } from '#screens';
import type { About } from './about';

const nothing = (sign: IconName): Html => emptyState(sign, 'Здесь пока пусто');

async function load(
  chat: Chat,
  kind: keyof typeof SHARED,
  before: number | undefined,
  signal: AbortSignal,
): Promise<Page<Message, number>> {
  // Secret chats are searched with `findSecret` instead of a request to the service, and that
  // module loads only when needed. A message without a type counts as text.
  if (chat.type === 'secret') {
    const { findSecret } = await import('#core/secret/history');
    return findSecret(chat.id, ({ t = 'text' }) => SHARED[kind].includes(t), { before, signal });
  }
  // Without `before` the parameter is left out, which requests the first page.
  const items = await api.get(`/api/chats/${chat.id}/media?kind=${kind}${before ? `&before=${before}` : ''}`, {
    as: answers.messages,
    signal,
  });
  return pageBefore(items, PER_PAGE.shared, before);
}

const dateOf = ({ created_at }: Message): string => new Date(created_at).toLocaleDateString('ru-RU');

/**
 * A picture or video for the viewer that remembers its message, since several can come from one
 * album.
 */
interface Shot extends ViewerItem {
  message: Message;
  spoiler?: boolean;
}

/** The pictures and videos of a message. Paid ones have no `url` before they are bought. */
function shotsOf(message: Message): Shot[] {
  // An album gives all its items, or none if its media is missing. Other messages give exactly
  // one.
  const items: (AlbumItem | PictureMedia)[] = isKind(message, 'album') ? (message.media?.items ?? []) : [filesOf(message)];
  // For a single video the type of the message decides; in an album each item has its own.
  const isVideo = (item: AlbumItem | PictureMedia) => message.type === 'video' || ('type' in item && item.type === 'video');
  return items.filter(({ url }) => url).map((item) => ({ ...item, type: isVideo(item) ? 'video' : 'image', message }));
}

/** The shared pictures and videos, three in a row. */
export function drawShots({ chat }: About, pane: HTMLElement, signal: AbortSignal): void {
  /** Pictures that don't fill a row wait for the next page. */
  let rest: Shot[] = [];
  const list = remoteList<Shot[], number>(pane, {
    // The message id alone wouldn't do: a long album fills several rows, which would then share a
    // key. The address of the first picture tells them apart.
    key: ([{ message, url }]) => `${message.id} ${url}`,
    async load({ after }) {
      // A later page begins with the pictures left over from the one before. A first load, also
      // after a reload, drops them.
      const shots = after ? rest : [];
      let next = after;
      // One page of messages can yield few pictures or none, so loading goes on until a row is
      // full or the pages end.
      do {
        const page = (await load(chat, 'media', next, signal)) as Page<Message, number>;
        shots.push(...page.items.flatMap(shotsOf));
        next = page.next || undefined;
      } while (next && shots.length < ACROSS);
      // With three in a row and 20 pictures, 20 % 3 is 2: `splice(18)` keeps the last two for the
      // next page and leaves six full rows. After the last page nothing is held back, so the final
      // row may be short.
      rest = next ? shots.splice(shots.length - (shots.length % ACROSS)) : [];
      return { items: inRows(shots), next };
    },
    row: (shots) => shotsRow(shots, ({ message }) => `, ${dateOf(message)}`),
    look: 'actions',
    height: 130,
    empty: nothing('image'),
    acts: {
      show(row, { dataset }) {
        // The viewer gets the pictures of all loaded rows, so the user can move beyond the tapped
        // one. `indexOf` compares by identity and needs the very objects that the rows hold.
        const all = list.items.flat();
        const shot = row[Number(dataset.at)];
        openViewer(all, all.indexOf(shot), shot.message);
      },
    },
    signal,
  });
}

/** The name in the list: that of the file or track, or the speaker of a recording. */
function nameOf(message: Message): string | undefined {
  if (message.type === 'file') return straight(filesOf(message).name ?? 'Файл');
  return message.type === 'audio' ? parseName(filesOf(message)).title : message.sender?.name;
}

/**
 * Types that aren't listed here get the microphone.
 */
const SIGNS: Partial<Record<MessageType, IconName>> = { file: 'file', audio: 'music', videonote: 'videoNote' };

/** Shared files, music or recordings. Sounds play in the list. */
export function drawFiles({ chat }: About, kind: 'files' | 'voice', pane: HTMLElement, signal: AbortSignal): void {
  // At most one sound is current. `toggle` replaces it, and `row` reads it to draw the icon and
  // the time.
  let playing: { id: number; sound: Sound } | null = null;
  signal.addEventListener('abort', () => playing?.sound.pause());

  const toggle = (message: Message) => {
    const id = message.id as number;
    // Another message pauses the old sound and gets a new one. A second tap on the same message
    // skips this and reuses the existing `Sound`, so it pauses or resumes.
    if (playing?.id !== id) {
      playing?.sound.pause();
      const { url, duration } = filesOf(message);
      // `list` is declared further down, which is fine because this runs only after the list
      // exists.
      const onChange = () => list.refresh(id);
      playing = { id, sound: new Sound(url, { length: duration, onChange, onFail: () => toast('Не удалось воспроизвести') }) };
    }
    const { sound } = playing;
    if (sound.playing) sound.pause();
    else sound.play();
  };

  const open = async (message: Message) => {
    // Files leave here. Everything else must first pass `mayOpen`, then video notes go to the
    // viewer and sounds play in place.
    if (message.type === 'file') return openFile(message);
    if (!(await mayOpen(message))) return;
    if (message.type === 'videonote') openViewer([{ ...filesOf(message), type: 'video' }], 0, message);
    else toggle(message);
  };

  const row = (message: Message): Html => {
    const { size = 0, duration } = filesOf(message);
    const started = playing?.id === message.id ? playing.sound : null;
    // A file shows its size. A recording of 65 seconds that has reached second 12 shows both
    // times; at 0, or if it isn't the current sound, just the length.
    const what = message.type === 'file' ? fsize(size) : started?.time ? `${dur(started.time)} из ${dur(duration)}` : dur(duration);
    return html`
      <button type="button" class="item">
        <span class="tile ${started?.playing ? 'orange' : 'blue'}">${icon(started?.playing ? 'pause' : (SIGNS[message.type] ?? 'mic'), 20)}</span>
        <span class="grow"><span class="name">${nameOf(message)}</span><small>${what} · ${dateOf(message)}</small></span>
      </button>`;
  };

  const list = remoteList<Message, number>(pane, {
    key: ({ id }) => id as number,
    load: ({ after }) => load(chat, kind, after, signal),
    row,
    empty: nothing(kind === 'files' ? 'file' : 'mic'),
    acts: { open },
    signal,
  });
}
