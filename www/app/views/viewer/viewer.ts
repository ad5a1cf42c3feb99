/*
 * Opens a full-screen viewer over the page and connects its parts. The strip holds the slides and
 * reports each change of the visible one, which updates the counter and the step buttons. Buttons,
 * keys and stage gestures act on that strip, while bus events about removed messages take items
 * out of it and close the viewer when none is left. Listeners added here hang on the panel's
 * signal.
 */
import { ago } from '#common/format';
import type { Message } from '#common/types';
import { mediaUrl } from '#core/address';
import { bus } from '#core/bus';
import { onActs } from '#kit/actions';
import { $, h, html } from '#kit/html';
import { icon } from '#kit/icons';
import { saveFile } from '#kit/outside';
import { openPanel } from '#kit/panel';
import { haptic } from '#kit/touch';
import { Flights } from './flight';
import { onStage } from './gestures';
import type { ViewerItem } from './screens';
import { Strip } from './strip';
import './viewer.css';

/** Functions that close the open viewers, the newest last. */
const open: (() => void)[] = [];
// With viewers on top of each other, one event closes just the newest. With none open it does
// nothing.
bus.on('viewer:close', () => open.at(-1)?.());

const layerHtml = (message?: Message | null) => html`
  <div class="viewer" data-theme="dark" aria-label="Просмотр">
    <i class="viewer-ground"></i>
    <div class="viewer-stage"></div>
    <header class="viewer-head">
      <button class="icon-btn" data-act="close" aria-label="Назад">${icon('back')}</button>
      <span class="grow"><b class="name">${message?.sender?.name}</b><small>${message?.created_at && ago(message.created_at)}</small></span>
      <span class="viewer-count" role="status"></span>
      <button class="icon-btn" data-act="save" title="Сохранить" aria-label="Сохранить">${icon('download')}</button>
    </header>
    <button class="icon-btn viewer-step prev" data-act="prev" aria-label="Предыдущее">${icon('chevron', 28)}</button>
    <button class="icon-btn viewer-step next" data-act="next" aria-label="Следующее">${icon('chevron', 28)}</button>
  </div>`;

export function openViewer(items: readonly ViewerItem[], index = 0, message?: Message | null): void {
  // Covers an empty list as well as an index out of range: no layer is created, so the code below
  // can rely on a visible slide.
  if (!items[index]) return;
  const layer = h(layerHtml(message));
  const { close, signal } = openPanel(layer, {
    whole: true,
    leave: 260,
    // `strip` and `flights` are declared further down, so this must not run before `openViewer`
    // has set them up. The slides have to outlast this step, because the flight out still uses the
    // visible one.
    onClose() {
      open.splice(open.indexOf(close), 1);
      strip.slide.player?.end();
      flights.takeFocus(strip.slide);
      flights.flyOut(strip.slide);
    },
    // Only now may the slides be removed, as the closing animation is over.
    onGone() {
      flights.land();
      strip.clear();
    },
  });
  open.push(close);

  const flights = new Flights(layer, signal);
  const strip = new Strip(layer, items, (at, count, slide) => {
    flights.take(slide);
    // Index 1 of 4 gives "2 из 4". A single item gets no counter.
    $('.viewer-count', layer)!.textContent = count > 1 ? `${at + 1} из ${count}` : '';
    $('.prev', layer)!.hidden = !at;
    $('.next', layer)!.hidden = at === count - 1;
  });
  strip.show(index);
  flights.flyIn(strip.slide);

  const leaveOut = (isGone: (message: Pick<Message, 'id' | 'chat_id'>) => boolean) => {
    // An item's own message comes before the one given for the whole viewer. Album pictures
    // without their own therefore all go when the album's message is deleted, and an item with
    // neither stays.
    const isLeft = strip.leaveOut(({ message: own = message }) => !!own && isGone(own));
    if (!isLeft) close();
  };
  bus.on('msg:delete', (gone) => leaveOut(({ id, chat_id }) => id === gone.id && chat_id === gone.chat_id), { signal });
  for (const event of ['msgs:reload', 'chat_removed'] as const)
    bus.on(event, (chatId) => leaveOut(({ chat_id }) => chat_id === chatId), { signal });

  const step = (by: number) => {
    if (strip.step(by)) haptic(6);
  };
  onActs(
    layer,
    {
      close,
      save: () => saveFile(mediaUrl(strip.slide.item.url), strip.slide.item.name),
      prev: () => step(-1),
      next: () => step(1),
    },
    { signal },
  );
  onStage(layer, strip, close, signal);
  document.addEventListener('keydown', (event) => onKey(event, layer, strip, step), { signal });
}

/**
 * The factors undo each other: 1 becomes 1.5 and then 1 again. "=" is listed because on many
 * keyboards it is "+" without Shift.
 */
const ZOOM_KEYS: Record<string, number> = { '+': 1.5, '=': 1.5, '-': 1 / 1.5 };
/** With Shift, the arrow keys move a zoomed picture. */
const MOVES: Record<string, [number, number]> = { ArrowLeft: [80, 0], ArrowRight: [-80, 0], ArrowUp: [0, 80], ArrowDown: [0, -80] };

/**
 * `slide` is read from the strip anew at each key press, so it is the one visible now.
 */
function onKey(event: KeyboardEvent, layer: HTMLElement, { slide }: Strip, step: (by: number) => void): void {
  const { key, shiftKey } = event;
  // A call may cover the viewer.
  if (event.ctrlKey || event.metaKey || event.altKey || layer.inert) return;
  // A hidden button has lost the focus. Without this, Tab would continue outside the viewer.
  if (!layer.contains(document.activeElement)) layer.focus({ preventScroll: true });
  if (key === 'Tab') layer.classList.remove('bare');
  // A player gets every key that arrives here, so on a video the arrows don't step unless the
  // player does it.
  if (slide.player) slide.player.key(event);
  else if (key in ZOOM_KEYS) slide.zoomTo(slide.zoom * ZOOM_KEYS[key], { eased: true });
  else if (shiftKey && key in MOVES) slide.moveBy(...MOVES[key]);
  else if (key === 'ArrowLeft') step(-1);
  else if (key === 'ArrowRight') step(1);
}
