import { dur } from '#common/format';
import { isKind } from '#common/messages/content';
import { fmt } from '#common/money';
import type { Message } from '#common/types';
import { ls } from '#core/ls';
import { state } from '#core/state';
import { $, $$, fill, type Html, html } from '#kit/html';
import { icon } from '#kit/icons';
import { pointIn } from '#kit/scale';
import { toast } from '#kit/toast';
import { haptic } from '#kit/touch';
import { Sound } from '#media/sound';
import type { ChatView } from '../view';

export const BARS = 36;
const SPEEDS = [1, 1.5, 2];

interface Voice {
  view: ChatView;
  message: Message<'voice'>;
  sound: Sound;
}

/** The voice messages played in the open conversations, by message id. Each keeps its place when it is paused. */
const voices = new Map<number, Voice>();

const speed = (): number => Number(ls.get('vspeed')) || 1;

export const speedLabel = (): string => `${fmt(speed())}×`;

/** The state of a voice message: whether it plays, the number of lit bars, and the time to show. */
export function playhead({ id, media }: Message<'voice'>): { playing: boolean; lit: number; time: number } {
  const sound = voices.get(id ?? 0)?.sound;
  if (!sound || (!sound.playing && !sound.time)) return { playing: false, lit: 0, time: media?.duration ?? 0 };
  return { playing: sound.playing, lit: Math.round(sound.progress * BARS), time: sound.time };
}

export const playSign = (playing: boolean): Html => icon(playing ? 'pause' : 'play', 22);
export const playLabel = (playing: boolean): string => (playing ? 'Пауза' : 'Воспроизвести');

/** Updates the message's bubbles. A chat that is open twice has two, and they may have been redrawn since the sound began. */
function paint(message: Message<'voice'>): void {
  const { playing, lit, time } = playhead(message);
  for (const row of $$(`.msg[data-id="${message.id}"]`)) {
    const button = $('[data-act="voice"]', row);
    if (!button) continue;
    if (button.ariaLabel !== playLabel(playing)) {
      button.ariaLabel = playLabel(playing);
      fill(button, playSign(playing));
    }
    $$('.wave > i', row).forEach((bar, i) => void bar.classList.toggle('on', i < lit));
    const wave = $('.wave', row)!;
    wave.ariaValueNow = String(lit);
    wave.ariaValueText = `${dur(lit ? time : 0)} из ${dur(message.media?.duration)}`;
    fill($('[data-time]', row)!, html`${dur(time)}`);
  }
}

function voiceOf(view: ChatView, message: Message<'voice'>): Voice {
  const id = message.id as number;
  const known = voices.get(id);
  if (known) return known;
  const sound = new Sound(message.media?.url, {
    length: message.media?.duration,
    onChange: () => paint(message),
    onEnd: () => playNext(voice),
    onFail(refused) {
      if (refused) return toast('Не удалось воспроизвести');
      // The conversation may have been closed while the file was loading.
      if (voices.get(id) !== voice) return;
      voices.delete(id);
      paint(message);
      toast('Не удалось загрузить голосовое');
    },
  });
  const voice = { view, message, sound };
  voices.set(id, voice);
  return voice;
}

export function toggleVoice(view: ChatView, message: Message<'voice'>): void {
  const voice = voiceOf(view, message);
  voice.view = view;
  if (voice.sound.playing) voice.sound.pause();
  else voice.sound.play(speed());
}

/** Seeks to the tapped place on the wave. A message that hasn't been played starts. */
export function seekVoice(view: ChatView, message: Message<'voice'>, wave: HTMLElement, event: MouseEvent): void {
  const voice = voices.get(message.id as number);
  if (voice) voice.sound.seek(pointIn(wave, event).x / wave.offsetWidth);
  else toggleVoice(view, message);
}

const STEPS: Record<string, number> = { ArrowLeft: -5, ArrowDown: -5, ArrowRight: 5, ArrowUp: 5, PageDown: -30, PageUp: 30 };

/** Arrow keys on the wave seek by seconds, in a short message by parts of it; Home and End lead to its ends. */
export function seekByKeys(view: ChatView): void {
  view.list.addEventListener(
    'keydown',
    (event) => {
      const message = (event.target as Element).matches('.wave') ? view.messageOf(event.target as Element) : undefined;
      const { key } = event;
      if (!message?.id || !isKind(message, 'voice') || !(key in STEPS || key === 'Home' || key === 'End')) return;
      event.preventDefault();
      const { sound } = voiceOf(view, message);
      if (key in STEPS) sound.seek(sound.progress + STEPS[key] / Math.max(60, sound.length));
      else sound.seek(key === 'End' ? 1 : 0);
    },
    { signal: view.signal },
  );
}

export function nextSpeed(): void {
  const next = SPEEDS[SPEEDS.indexOf(speed()) + 1] ?? SPEEDS[0];
  ls.set('vspeed', next);
  for (const { sound } of voices.values()) sound.rate = next;
  for (const button of $$('.msg [data-act="speed"]')) button.textContent = speedLabel();
  haptic(6);
}

/** Plays the next voice message. A round video ends the sequence. */
function playNext({ view, message }: Voice): void {
  const list = state.msgs.get(view.id) ?? [];
  const at = list.findIndex(({ id }) => id === message.id);
  // The message may have been unloaded: its neighbours aren't known then.
  const next = at < 0 ? undefined : list.slice(at + 1).find(({ type }) => type === 'voice' || type === 'videonote');
  if (next && isKind(next, 'voice') && next.id !== null && view.row(next.id)) voiceOf(view, next).sound.play(speed());
}

/** Stops and forgets the sounds of a conversation that closes. */
export function dropVoice(view: ChatView): void {
  for (const [id, voice] of voices) {
    if (voice.view !== view) continue;
    voice.sound.pause();
    voices.delete(id);
  }
}
