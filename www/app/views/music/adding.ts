import type { MusicTrack } from '#common/types';
import { busy } from '#kit/actions';
import { fill, type Html, html } from '#kit/html';
import { icon } from '#kit/icons';
import type { Named } from '#kit/rows';
import { toast } from '#kit/toast';
import { copyTrack } from './library';

const label = (mine?: boolean): string => (mine ? 'Уже в вашей музыке' : 'Добавить в мою музыку');
const sign = (mine?: boolean): Html => icon(mine ? 'check' : 'plus', 22);

/** The button that copies somebody else's track into the user's music. */
export const addButton = ({ mine }: MusicTrack, named: Named): Html =>
  html`<button type="button" class="icon-btn" data-act="add" ${named(label(mine))}>${sign(mine)}</button>`;

/** The button's action. `done` runs after the track was added, `before` if it was there already. */
export const adding =
  (done: () => void, before = () => {}) =>
  async (track: MusicTrack, button: HTMLElement): Promise<void> => {
    if (track.mine) return before();
    await busy(button, async () => {
      await copyTrack(track.id);
      track.mine = true;
      button.ariaLabel = button.ariaLabel!.replace(label(), label(true));
      fill(button, sign(true));
      done();
    });
  };

export const addedToMusic = (): void => void toast('Добавлено в вашу музыку 🎵');
