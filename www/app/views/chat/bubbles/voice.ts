/*
 * Draws a voice message as a card with a play button, a wave of bars that also serves as a slider,
 * the time and the speed. `playhead` tells how far playback has come, `levelsOf` supplies the
 * bars, and the transcript follows the card.
 */
import { dur } from '#common/format';
import type { Message } from '#common/types';
import { html, trusted } from '#kit/html';
import { icon } from '#kit/icons';
import { BARS, playhead, playLabel, playSign, speedLabel } from '../players/voice';
import { canTranscribe, transcriptHtml } from '../words/more';
import { type Body, ending } from './frame';

/** Picks `count` levels, evenly spaced. */
export const resample = (levels: readonly number[], count: number): number[] =>
  levels.length === count ? [...levels] : Array.from({ length: count }, (_, i) => levels[Math.floor((i * levels.length) / count)] || 0.2);

/** The levels of a recording. One that came without them gets made-up levels, which depend on its id and so stay the same. */
function levelsOf({ id, media }: Message<'voice'>): number[] {
  // An empty waveform counts as a missing one.
  if (media?.waveform?.length) return resample(media.waveform, BARS);
  // The sine keeps made-up levels between 0.3 and 0.8. A message without an id yet counts as 1.
  return Array.from({ length: BARS }, (_, i) => 0.3 + 0.5 * Math.abs(Math.sin(1.7 * i + (id ?? 1))));
}

export const voice: Body<'voice'> = (frame) => {
  const { message, sender, head } = frame;
  const { playing, lit, time } = playhead(message);
  const bars = levelsOf(message).map((level, i) => {
    // Heights stay between 12 and 100 percent: a level of 0.05 gives 5 and is raised to 12. One
    // that isn't a number gives NaN, then 0, and so 12 as well.
    const height = Math.min(100, Math.max(12, Math.round(Number(level) * 100) || 0));
    return `<i${i < lit ? ' class="on"' : ''} style="height:${height}%"></i>`;
  });
  return {
    content: html`${sender}${head}<div class="m-card">
      <button class="m-play" data-act="voice" aria-label="${playLabel(playing)}">${playSign(playing)}</button>
      <span class="grow"><span class="wave" data-act="seek" role="slider" tabindex="0" aria-label="Место в записи" aria-valuemin="0" aria-valuemax="${BARS}" aria-valuenow="${lit}" aria-valuetext="${dur(playing || lit ? time : 0)} из ${dur(message.media?.duration)}">${trusted(bars.join(''))}</span><span class="line"><span data-time>${dur(time)}</span><button class="mini" data-act="speed" title="Скорость">${speedLabel()}</button>${
        canTranscribe(message) &&
        html`<button class="mini" data-act="transcribe" title="Расшифровать в текст">${icon('textSize', 14)}</button>`
      }</span></span>
    </div>${transcriptHtml(frame.view, message)}${ending(frame)}`,
  };
};
