/*
 * Draws the GIF tab of the panel: a search field, an upload button and a grid of results. Typing
 * reloads the grid after a pause, and each answer replaces `gifs`, the array that the buttons in
 * the grid point into by index. A press sends the GIF and closes the panel. Uploaded files are
 * saved through the API first, then the list is loaded again without a query.
 */
import type { PictureMedia } from '#common/types';
import { api } from '#core/api';
import { debounce } from '#core/async';
import { upload } from '#core/net/upload';
import { all, record, text } from '#core/records';
import { busy, onActs, showError } from '#kit/actions';
import { movingSize, pickFiles } from '#kit/files';
import { $, each, type Html, h, html } from '#kit/html';
import { icon } from '#kit/icons';
import { remote } from '#kit/remote';
import { loopEl } from '#media/loop';
import { sendGif } from '../sending/send';
import type { ChatView } from '../view';
import { closePanel } from './toggle';

type Gif = PictureMedia & { preview?: string };

const answer = all(record<Gif>({ url: text, preview: text }, ['url']));

const note = (text: string): Html => html`<div class="empty"><p>${text}</p></div>`;

/** The GIF tab: a search, which also finds the user's own. */
export function drawGifs(view: ChatView, pane: HTMLElement, signal: AbortSignal): void {
  const body = h(html`
    <div class="emoji-body">
      <div class="emoji-find">
        <label class="search grow">${icon('search', 20)}<input type="search" placeholder="Поиск GIF"></label>
        <button class="icon-btn" data-act="upload" aria-label="Загрузить GIF">${icon('plus')}</button>
      </div>
      <div class="emoji-gifs"></div>
    </div>`);
  pane.replaceChildren(body);
  const field = $<HTMLInputElement>('input', body)!;
  const grid = $('.emoji-gifs', body)!;
  // Must match the grid on screen, as `data-at` is an index into it; `draw` therefore sets it
  // before making the tiles.
  let gifs: Gif[] = [];

  // The ratio reserves the tile's space before the media loads: 320 by 240 gives 1.33, and a
  // missing or zero side gives a square. Within this function `h` is the height, not the imported
  // helper.
  const tile = ({ url, preview, w, h }: Gif, at: number): Html =>
    html`<button data-act="send" data-at="${at}" aria-label="Отправить GIF" style="aspect-ratio:${w && h ? Number(w) / Number(h) : 1}">${loopEl({ url: preview || url })}</button>`;
  const found = remote(grid, {
    // The field is read at each load, so a reload always asks for the current text.
    load: () => api.get(`/api/gifs?q=${encodeURIComponent(field.value.trim())}`, { as: answer, signal }),
    draw(answer) {
      gifs = answer;
      return gifs.length
        ? html`${each(gifs, tile)}`
        : note('GIF пока нет. Загрузите свои кнопкой «+» или задайте TENOR_KEY / GIPHY_KEY на сервере для поиска по интернету.');
    },
    waits: html`<div class="empty"><span class="spin"></span></div>`,
    signal,
  });
  const search = debounce(350, () => void found.reload(true));
  field.addEventListener('input', search);
  // A search still waiting out its 350 ms would otherwise start after the tab is gone.
  signal.addEventListener('abort', search.cancel);

  onActs(
    pane,
    {
      send({ dataset }) {
        void sendGif(view, gifs[Number(dataset.at)]);
        closePanel(view);
      },
      upload: (button) =>
        void busy(button, async () => {
          const files = await pickFiles('image/gif,video/mp4', true);
          // Files go one after another, and an error is shown without stopping the rest.
          for (const file of files) await add(file).catch(showError);
          if (!files.length) return;
          // Setting the value from code fires no `input` event, so the reload has to follow
          // explicitly.
          field.value = '';
          await found.reload(true);
        }),
    },
    { signal },
  );
}

async function add(file: File): Promise<void> {
  // The size is measured from the local file and saved with the address.
  const { w, h } = await movingSize(file);
  const { url } = await upload(file, file.name);
  await api.post('/api/gifs/save', { url, w, h });
}
