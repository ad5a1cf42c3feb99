/*
 * Lets those who run a chat or bot pick its wallpaper or avatar frame from a sheet of tiles. The
 * required level is compared with the present one when the sheet opens, and a locked sheet still
 * shows the tiles but answers a tap with a message. A permitted tap goes through the wishes
 * module, which tracks the value wanted last, so several quick choices end in one confirmation.
 * Only then does the sheet close and the caller learn the value.
 */
import { FRAMES } from '#common/people/frames';
import { LOOK_LEVELS } from '#common/people/looklevels';
import type { BoostTarget, Target } from '#common/records/boosts';
import { api } from '#core/api';
import { upsertChat } from '#core/chats/chats';
import { state } from '#core/state';
import { wish, wished } from '#core/wishes';
import { busy, onActs } from '#kit/actions';
import { avatar } from '#kit/avatar';
import { type Html, html } from '#kit/html';
import { icon } from '#kit/icons';
import { sheet } from '#kit/sheet';
import { toast } from '#kit/toast';
import { haptic } from '#kit/touch';
import { ANIM_WALLPAPERS, WALLPAPER_NAMES, WALLPAPERS, wallpaperCss } from '#media/wallpapers';

/**
 * These names also serve as field names, both in the record of a chat or bot and in the body of
 * the request that saves the look.
 */
export type Look = 'wallpaper' | 'frame';

/** The level from which a look is available. Bots have no wallpaper. */
export const neededFor = (look: Look, type: Target): number =>
  look === 'wallpaper' ? LOOK_LEVELS.wallpaper.chat : LOOK_LEVELS.frame[type];

const GRADS = [
  'grad:#7a55ff,#2f9bff,160',
  'grad:#ff375f,#ff9f0a,160',
  'grad:#0f2027,#2c5364,160',
  'grad:#11998e,#38ef7d,160',
  'grad:#fc5c7d,#6a82fb,160',
  'grad:#141e30,#243b55,160',
  'grad:#f7971e,#ffd200,160',
  'grad:#8e2de2,#4a00e0,160',
];

/** Wallpapers and frames by key, beginning with "none". */
const CHOICES: Record<Look, [value: string, name: string][]> = {
  wallpaper: [
    ['', 'Без фона'],
    ...[...Object.keys(ANIM_WALLPAPERS), ...Object.keys(WALLPAPERS).filter((key) => key !== 'none')].map((key): [string, string] => [
      key,
      WALLPAPER_NAMES[key],
    ]),
    ...GRADS.map((key): [string, string] => [key, 'Градиент']),
  ],
  frame: [['', 'Без рамки'], ...FRAMES],
};

interface Picking {
  type: Target;
  id: number;
  look: Look;
  /** The chat or bot with its present look. */
  face: BoostTarget;
  /**
   * The level when the sheet was opened; it decides whether the choices are locked.
   */
  level: number;
}

const tile = ({ look, face }: Picking, value: string, name: string): Html => {
  const swatch = value
    ? html`<span class="look-swatch" style="${wallpaperCss(value)}"></span>`
    : html`<span class="look-swatch">${icon('close')}</span>`;
  // A look that was never set counts as the empty value, so the "none" tile is the active one.
  const on = value === (face[look] ?? '');
  // Frames are previewed on the actual avatar, with its present frame replaced by the one on
  // offer; the empty value becomes null, meaning no frame.
  return html`
    <button type="button" class="look-tile${on && ' active'}" data-act="choose" data-value="${value}" aria-pressed="${on}">
      ${look === 'wallpaper' ? swatch : avatar({ ...face, frame: value || null }, 58)}<span>${name}</span>
    </button>`;
};

/** Lets the owner choose a look, which everybody sees. Below the required level, the choices are shown locked. */
export function pickLook(picking: Picking, onSaved: (value: string | null) => void): void {
  const { type, id, look, face, level } = picking;
  const needed = neededFor(look, type);
  // Staff of the service may choose at any level.
  const locked = level < needed && !state.me?.is_admin;
  const { body, close, signal } = sheet({
    title: look === 'wallpaper' ? 'Фон для всех' : 'Рамка аватарки',
    body: html`
      ${locked && html`<p class="look-closed">${icon('lock', 18)}Откроется на ${needed} уровне — сейчас ${level}</p>`}
      <div class="look-tiles">${CHOICES[look].map(([value, name]) => tile(picking, value, name))}</div>`,
  });

  // Identifies this look of this chat or bot among the wishes, as in "frame of chat 5". Choices of
  // a frame and of a wallpaper therefore don't affect each other.
  const thing = `${look} of ${type} ${id}`;
  const save = async (value: string | null) => {
    const send = async () => {
      // For a chat with id 5 and a frame, this posts { frame: value } to /api/chats/5/look.
      await api.post(`/api/${type}s/${id}/look`, { [look]: value });
      // Only chats have a record in the store to update. For a bot, the caller has to remember the
      // value passed to `onSaved`.
      if (type === 'chat') upsertChat({ id, [look]: value });
    };
    // If this throws, nothing below runs: the sheet stays open and `onSaved` isn't called.
    await wish(thing, { from: face[look] ?? null, to: value, send });
    // The user has chosen another one meanwhile.
    if (wished(thing, value) !== value) return;
    haptic(15);
    toast('Сохранено');
    close();
    onSaved(value);
  };
  onActs(
    body,
    {
      choose: (button) => {
        // The lock is checked on tapping, as locked tiles aren't disabled; the tap tells which
        // level is needed.
        if (locked) toast(`Откроется на ${needed} уровне`);
        else void busy(button, () => save(button.dataset.value || null));
      },
    },
    { signal },
  );
}
