/*
 * Shows a bar for the running group call on a server's page and maps its buttons to actions on
 * that call. drawVoiceBar decides from running.group whether the bar is visible and lets content
 * draw it; the data-act names written there are the keys of voiceActs. The call is read afresh at
 * each drawing and each click, so no handler holds on to a call that has ended.
 */
import { type RunningGroupCall, running } from '#core/calls';
import { announce } from '#kit/announce';
import { type Html, html, none } from '#kit/html';
import { type IconName, icon } from '#kit/icons';
import { redraw } from '#kit/redraw';
import { openVoiceSettings } from '#screens';
import type { ServerView } from '../page/view';

/** Pass `pressed` only if the label names the feature: a label that names the action has no pressed state. */
const button = (act: string, sign: IconName, label: string, off = false, pressed?: boolean): Html =>
  html`<button class="icon-btn ${off && 'off'}" data-act="${act}" title="${label}" aria-label="${label}" ${pressed !== undefined && html`aria-pressed="${String(pressed)}"`}>${icon(sign)}</button>`;

/**
 * Browsers leave mediaDevices undefined on insecure pages, and `in` throws on undefined, hence the
 * empty object.
 */
const canShare = (): boolean => 'getDisplayMedia' in (navigator.mediaDevices ?? {});

/**
 * The call's chatId is the negated channel id, so -42 finds channel 42. For a call on another
 * server no channel is found: the call's own title is shown, and an unknown can_stream doesn't
 * hide the sharing button.
 */
function content({ chat, data }: ServerView, call: RunningGroupCall): Html {
  const { chatId, title, muted, deaf, ptt, noSpeak, sharing } = call;
  const channel = data?.channels.find(({ id }) => id === -chatId);
  return html`
    <span class="grow"><b>Голос подключён</b><small class="name">${channel ? `${channel.title} / ${chat.title}` : title}</small></span>
    ${button('voiceOpen', 'expand', 'Открыть звонок')}${button('voiceEnd', 'phoneDown', 'Отключиться', true)}
    ${canShare() && !noSpeak && channel?.can_stream !== false && html`<button class="btn small" data-act="voiceShare">${icon('monitor', 20)}${sharing ? 'В эфире · остановить' : 'Показать экран'}</button>`}
    ${button('voiceMic', muted ? 'micOff' : 'mic', ptt ? 'Режим рации' : 'Микрофон', muted && !ptt, ptt ? undefined : !muted)}
    ${button('voiceDeaf', deaf ? 'headphonesOff' : 'headphones', deaf ? 'Включить звук' : 'Не слышать никого', deaf)}
    ${button('voiceSettings', 'settings', 'Микрофон и динамики')}`;
}

/**
 * Draws the controls of the user's voice channel, which may belong to another server. While this bar is in sight, a
 * class on the root element hides the bar of the minimised call.
 */
export function drawVoiceBar(server: ServerView): void {
  const { onTop, signal, voice } = server;
  // Once the page's signal is aborted this is false, so the last drawing also hides the bar and
  // clears the class on the root element.
  const call = !signal.aborted && running.group;
  // Only voice channels have negative ids here; a call in an ordinary group leaves the bar hidden.
  const talks = !!call && call.chatId < 0;
  document.documentElement.classList.toggle('srv-voicebar', talks && onTop);
  // Must run before `hidden` is set below: the old value tells a new connection from a mere
  // redraw, so the message is announced once.
  if (voice.hidden && talks) announce('Голос подключён');
  voice.hidden = !talks;
  redraw(voice, talks ? content(server, call) : none);
}

/**
 * The call may end between drawing and click; the click then does nothing.
 */
const withCall = (act: (call: RunningGroupCall) => unknown) => () => {
  if (running.group) void act(running.group);
};

export const voiceActs = {
  voiceOpen: withCall((call) => call.restore()),
  voiceEnd: withCall((call) => call.end()),
  voiceMic: withCall((call) => call.action('mute')),
  voiceDeaf: withCall((call) => call.action('deaf')),
  voiceSettings: () => openVoiceSettings(),
  voiceShare: withCall(async (call) => {
    // `sharing` is read after the action has finished, so the call is brought back when sharing is
    // on, but not when this click has stopped it.
    await call.action('screen');
    if (call.sharing) call.restore();
  }),
};
