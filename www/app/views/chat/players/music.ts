/*
 * Connects the music cards of messages with the shared player. A press on a card toggles the
 * current track, or hands the player all loaded tracks of the conversation as a queue. The
 * player's events on the bus then repaint the cards, whose state comes from `musicState` and is
 * never stored on its own.
 */
import { dur } from '#common/format';
import { isKind } from '#common/messages/content';
import type { Message } from '#common/types';
import { bus } from '#core/bus';
import { state } from '#core/state';
import { $, $$, fill } from '#kit/html';
import { icon } from '#kit/icons';
import { pointIn } from '#kit/scale';
import { player } from '#media/player/player';
import { isSecondTap, trackFromMessage } from '#media/player/track';
import type { ChatView } from '../view';
import { playLabel } from './voice';

export const musicSign = (playing: boolean) => icon(playing ? 'pause' : 'play', 20);

/** The state of a message's track: whether it is the player's current one, and the time to show. */
export function musicState(id: number | null, length = 0): { active: boolean; playing: boolean; part: number; time: string } {
  const active = !!id && player.current?.msgId === id;
  // A track that isn't current shows its full length, or nothing if the length is unknown.
  if (!active) return { active, playing: false, part: 0, time: length ? dur(length) : '' };
  return { active, playing: player.playing, part: player.progress, time: `${dur(player.time)} / ${dur(player.total)}` };
}

function paint(card: HTMLElement): void {
  const { active, playing, part, time } = musicState(Number(card.dataset.music), Number(card.dataset.length));
  const button = $('.m-play', card)!;
  // The label doubles as a record of the drawn state: the icon is replaced only when it changes,
  // not at each tick of the time.
  if (button.ariaLabel !== playLabel(playing)) {
    button.ariaLabel = playLabel(playing);
    fill(button, musicSign(playing));
  }
  const line = $('.progress', card)!;
  // An empty value drops the inline style, which makes the line visible again.
  line.style.visibility = active ? '' : 'hidden';
  line.style.setProperty('--p', String(part));
  $('[data-time]', card)!.textContent = time;
}

// All cards are repainted, because the track that was current before has to return to its resting
// look.
bus.on('player:change', () => $$('.m-card[data-music]').forEach(paint));
// The passing time concerns only the current track, so the other cards are left alone.
bus.on('player:time', () => $$(`.m-card[data-music="${player.current?.msgId}"]`).forEach(paint));

/** Plays or pauses the music of a message. The conversation's next tracks follow. */
export function toggleMusic(view: ChatView, { id }: Message): void {
  if (isSecondTap({ msgId: id ?? undefined, url: '' })) return;
  if (player.current?.msgId === id) return player.toggle();
  // Ids that the view can't resolve to a message become empty arrays, which `flatMap` drops.
  const loaded = (state.msgs.get(view.id) ?? []).flatMap((message) => (message.id ? (view.message(message.id) ?? []) : []));
  // Tracks without an address or marked with `virus` don't enter the queue.
  const music = loaded.filter((message) => isKind(message, 'audio')).filter(({ media }) => media?.url && !media.virus);
  const at = music.findIndex((message) => message.id === id);
  // If the pressed track was filtered out, `at` is −1 and the queue starts from its first track.
  if (music.length) player.play(music.map(trackFromMessage), Math.max(0, at));
}

export function seekMusic(_: ChatView, { id }: Message, line: HTMLElement, event: MouseEvent): void {
  if (player.current?.msgId === id) player.seek(Math.min(1, Math.max(0, pointIn(line, event).x / line.offsetWidth)));
}
