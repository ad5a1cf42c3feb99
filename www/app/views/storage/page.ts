/*
 * Shows how much storage the application takes on the device, as a ring, a list of categories and
 * a list of chats, and lets the user clear it. The page draws from a single `usage` value, which
 * `refresh` replaces with a new measurement. Each clearing action asks for confirmation, clears,
 * and then goes through `cleared`, which measures again. Messages are cleared by the application's
 * own functions, while photos and emoji are left to the native side.
 */
import { fsize } from '#common/format';
import { type RingPart, ring } from '#components/ring';
import { subPage } from '#components/subpage';
import { after, latest } from '#core/async';
import { bus } from '#core/bus';
import { clearChatCopy, clearCopies } from '#core/chats/clearing';
import { faceOf } from '#core/people/presence';
import { native } from '#core/platform';
import { state } from '#core/state';
import { avatar } from '#kit/avatar';
import { confirmDlg } from '#kit/dialog';
import { type Html, html } from '#kit/html';
import { type IconName, icon } from '#kit/icons';
import { toast } from '#kit/toast';
import { haptic } from '#kit/touch';
import { type ChatUsage, measure, type Usage } from './usage';
import './storage.css';

type Category = 'web' | 'emoji' | 'msgs' | 'other';

const CATEGORIES: [key: Category, label: string, colour: string, icon: IconName][] = [
  ['web', 'Фото, видео и файлы', '#7a55ff', 'image'],
  ['emoji', 'Эмодзи', '#ff9f0a', 'smile'],
  ['msgs', 'Сообщения', '#2f9bff', 'chat'],
  ['other', 'Прочее', '#8e8e93', 'data'],
];

const SHOWN_CHATS = 30;

/** The phone's application doesn't report when it has cleared its files, so their sizes are read after so many ms. */
const NATIVE_TIME = 500;

/** The parts of the ring. Tiny ones are left out, and small ones enlarged to stay visible. */
function parts(usage: Usage): RingPart[] {
  // The comparison is strict, so with a total of 0 no category passes and the ring becomes one
  // neutral part.
  const seen = CATEGORIES.filter(([key]) => usage[key] > usage.total / 1000);
  if (!seen.length) return [{ share: 1, rest: true }];
  // Raising small parts to 0.05 can push the sum above 1, so the shares are divided by it
  // afterwards. For example, 0.98 and 0.02 become 0.98 and 0.05, and end as about 0.951 and 0.049.
  const sizes = seen.map(([key]) => Math.max(usage[key] / usage.total, 0.05));
  const whole = sizes.reduce((sum, size) => sum + size, 0);
  return seen.map(([, , colour], at) => ({ share: sizes[at] / whole, colour }));
}

function category(usage: Usage, [key, label, colour, sign]: (typeof CATEGORIES)[number]): Html {
  const size = usage[key];
  // Messages can be cleared on any device, `web` and `emoji` only where the native side reports
  // its caches, and `other` nowhere.
  const clears = size > 0 && (key === 'msgs' || (key !== 'other' && usage.native));
  return html`
    <div class="item">
      <span class="tile" style="--c:${colour}">${icon(sign, 20)}</span>
      <span class="grow">${label}<small>${Math.round((100 * size) / (usage.total || 1))}% · ${fsize(size)}</small></span>
      ${clears && html`<button type="button" class="btn small" data-act="category" data-id="${key}" aria-label="Очистить: ${label}">Очистить</button>`}
    </div>`;
}

/** Hidden chats are listed without their name. */
function nameOf(id: number): string {
  const chat = state.chats.get(id);
  if (!chat) return 'Удалённый чат';
  return chat.hidden ? 'Скрытый чат' : chat.title || chat.peer?.name || 'Чат';
}

function chatRow({ id, size, count }: ChatUsage): Html {
  const chat = state.chats.get(id);
  // A hidden chat gets an icon instead of its avatar, since the picture would give it away just as
  // its name would. A chat that isn't in the state has no face to show and gets an icon too.
  const face =
    chat && !chat.hidden ? avatar(faceOf(chat), 38) : html`<span class="tile storage-face">${icon(chat ? 'eyeOff' : 'chat', 20)}</span>`;
  return html`
    <button type="button" class="item" data-act="chat" data-id="${id}">
      ${face}<span class="grow"><span class="name">${nameOf(id)}</span><small>${count} сообщ. в кэше</small></span><span class="value">${fsize(size)}</span>
    </button>`;
}

/**
 * The amount on the large button leaves out `other`, which has no button of its own either.
 * Cutting the chats to `SHOWN_CHATS` keeps the largest ones, because `usage.chats` is already
 * sorted by size.
 */
const content = (usage: Usage): Html => html`
  <div class="storage-top">
    ${ring(parts(usage), html`<b>${fsize(usage.total)}</b><span>занято</span>`)}
    <p>Vantiro хранит копии фото, видео и сообщений на устройстве, чтобы всё открывалось быстро и без интернета. Очистка не удаляет ничего из ваших чатов — файлы при необходимости загрузятся снова.</p>
  </div>
  <div class="list">${CATEGORIES.map((entry) => category(usage, entry))}</div>
  <button type="button" class="btn danger wide storage-all" data-act="all">${icon('trash', 20)}Очистить весь кэш · ${fsize(usage.total - usage.other)}</button>
  ${
    !!usage.chats.length &&
    html`<h2 class="section">Чаты</h2>
      <div class="list">${usage.chats.slice(0, SHOWN_CHATS).map(chatRow)}</div>
      <p class="note">Нажмите на чат, чтобы очистить его кэш.</p>`
  }`;

/** The page with the application's storage on this device. */
export function openStorage(): void {
  // Undefined until the first measurement ends; `render` shows a spinner until then.
  let usage: Usage | undefined;
  const begin = latest();
  const render = () => (usage ? content(usage) : html`<span class="spin storage-wait"></span>`);

  const { draw, signal } = subPage('Память', render, {
    async category({ dataset }) {
      // The id comes from a button that was drawn from `CATEGORIES`, so the entry is found.
      const [key, label] = CATEGORIES.find(([key]) => key === dataset.id)!;
      if (!(await confirmDlg('Очистить?', label, 'Очистить'))) return;
      if (key === 'msgs') await clearCopies();
      else native('clearCache', key as 'web' | 'emoji');
      cleared('Очищено');
    },
    async all() {
      const what = 'Фото, видео, эмодзи и сохранённые сообщения загрузятся заново при открытии.';
      if (!(await confirmDlg('Очистить весь кэш?', what, 'Очистить', true))) return;
      native('clearCache', 'all');
      await clearCopies();
      cleared('Кэш очищен');
    },
    async chat({ dataset }) {
      const id = Number(dataset.id);
      if (!(await confirmDlg('Очистить кэш чата?', nameOf(id), 'Очистить'))) return;
      await clearChatCopy(id);
      cleared('Очищено');
    },
  });

  const refresh = async () => {
    // Taken before the wait, so that of several overlapping measurements only the last one started
    // is drawn. A page closed in the meantime is left alone.
    const current = begin();
    const measured = await measure();
    if (!current() || signal.aborted) return;
    usage = measured;
    draw();
  };
  function cleared(words: string): void {
    haptic(15);
    toast(words);
    void refresh();
    // `usage` is still the earlier measurement here, because the refresh just started has to wait
    // before it replaces it.
    if (usage?.native) after(NATIVE_TIME, () => void refresh(), signal);
  }
  // Chats may still be loading, and another device may hide one.
  bus.on('chats', draw, { signal });
  void refresh();
}
