import { mediaBlobUrl, mediaUrl } from '#core/address';
import { dur } from '#core/format';
import { ls } from '#core/ls';
import { state } from '#core/state';
import type { Message } from '#core/types';
import { $, $$, fill, type Html, html } from '#kit/html';
import { icon } from '#kit/icons';
import { pointIn } from '#kit/scale';
import { toast } from '#kit/toast';
import { haptic } from '#kit/touch';
import type { ChatView } from '../view';

export const BARS = 36;
const SPEEDS = [1, 1.5, 2];

interface Sound {
  view: ChatView;
  message: Message;
  audio: HTMLAudioElement;
}

/** The voice messages that were played in the open conversations, by message id: each remembers where it stopped. */
const sounds = new Map<number, Sound>();

/** The one that plays or played last. */
let current: Sound | null = null;

const speed = (): number => Number(ls.get('vspeed')) || 1;

export const speedLabel = (): string => `${speed()}×`;

const lengthOf = ({ audio, message }: Sound): number => {
  const own = audio.duration;
  return Number.isFinite(own) && own > 0 ? own : (message.media?.duration ?? 0);
};

/** How a voice message stands: whether it plays, how many of its bars are lit, and the time shown. */
export function playhead({ id, media }: Message): { playing: boolean; lit: number; time: number } {
  const sound = sounds.get(id ?? 0);
  const position = sound?.audio.currentTime ?? 0;
  if (!sound || (sound.audio.paused && !position)) return { playing: false, lit: 0, time: media?.duration ?? 0 };
  return {
    playing: !sound.audio.paused,
    lit: Math.round(Math.min(1, position / (lengthOf(sound) || 1)) * BARS),
    time: position,
  };
}

export const playSign = (playing: boolean): Html => icon(playing ? 'pause' : 'play', 22);
export const playLabel = (playing: boolean): string => (playing ? 'Пауза' : 'Воспроизвести');

/** Brings the bubbles in line with their sound: one in each page that shows the chat, drawn anew perhaps since it began to play. */
function paint({ message }: Sound): void {
  const { playing, lit, time } = playhead(message);
  for (const row of $$(`.msg[data-id="${message.id}"]`)) {
    const button = $('[data-act="voice"]', row);
    if (!button) continue;
    if (button.ariaLabel !== playLabel(playing)) {
      button.ariaLabel = playLabel(playing);
      fill(button, playSign(playing));
    }
    $$('.wave > i', row).forEach((bar, i) => void bar.classList.toggle('on', i < lit));
    fill($('[data-time]', row)!, html`${dur(time)}`);
  }
}

function soundOf(view: ChatView, message: Message): Sound {
  const known = sounds.get(message.id as number);
  if (known) return known;
  const source = mediaUrl(message.media?.url);
  const audio = new Audio(source);
  const sound = { view, message, audio };
  const redraw = () => paint(sound);
  for (const event of ['play', 'pause', 'timeupdate', 'seeked']) audio.addEventListener(event, redraw);
  audio.addEventListener('ended', () => {
    audio.currentTime = 0;
    redraw();
    playNext(sound);
  });
  const failed = () => {
    // The conversation may have been closed meanwhile.
    if (sounds.get(message.id as number) !== sound) return;
    sounds.delete(message.id as number);
    redraw();
    toast('Не удалось загрузить голосовое');
  };
  audio.addEventListener(
    'error',
    () => {
      // Some addresses can be fetched where a player refuses them.
      mediaBlobUrl(source).then((copy) => {
        const wanted = current === sound && !audio.paused;
        audio.addEventListener('error', failed, { once: true });
        audio.src = copy;
        if (wanted) start(sound);
      }, failed);
    },
    { once: true },
  );
  sounds.set(message.id as number, sound);
  return sound;
}

function start(sound: Sound): void {
  if (current !== sound) current?.audio.pause();
  current = sound;
  const { audio } = sound;
  audio.playbackRate = speed();
  audio.play().catch((error: DOMException) => {
    // A pause while it loads is no failure, and a broken source reports itself.
    if (error.name === 'NotAllowedError') toast('Не удалось воспроизвести');
  });
}

export function toggleVoice(view: ChatView, message: Message): void {
  const sound = soundOf(view, message);
  sound.view = view;
  if (sound.audio.paused) start(sound);
  else sound.audio.pause();
}

/** A tap on the wave goes to that place; before the first play it starts the message. */
export function seekVoice(view: ChatView, message: Message, wave: HTMLElement, event: MouseEvent): void {
  const sound = sounds.get(message.id as number);
  if (!sound) return toggleVoice(view, message);
  const fraction = pointIn(wave, event).x / wave.offsetWidth;
  const length = lengthOf(sound);
  if (length) sound.audio.currentTime = Math.min(1, Math.max(0, fraction)) * length;
}

export function nextSpeed(): void {
  const next = SPEEDS[SPEEDS.indexOf(speed()) + 1] ?? SPEEDS[0];
  ls.set('vspeed', next);
  if (current) current.audio.playbackRate = next;
  for (const button of $$('.msg [data-act="speed"]')) button.textContent = speedLabel();
  haptic(6);
}

/** Voice messages play on by themselves until something else that speaks follows. */
function playNext({ view, message }: Sound): void {
  const list = state.msgs.get(view.id) ?? [];
  const at = list.findIndex(({ id }) => id === message.id);
  // In a list that no longer holds it, nothing follows.
  const next = at < 0 ? undefined : list.slice(at + 1).find(({ type }) => type === 'voice' || type === 'videonote');
  if (next?.type === 'voice' && next.id !== null && view.row(next.id)) start(soundOf(view, next));
}

export const pauseVoice = (): void => current?.audio.pause();

/** The conversation closes: its sounds end with it. */
export function dropVoice(view: ChatView): void {
  for (const [id, sound] of sounds) {
    if (sound.view !== view) continue;
    sound.audio.pause();
    sounds.delete(id);
    if (current === sound) current = null;
  }
}
