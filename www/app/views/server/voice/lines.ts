/*
 * Turns the state of a voice channel into the lines drawn beneath it. voiceLines decides whether
 * there is anything to show and lays out the video, the status and the people, with personRow
 * drawing each person. The data-act and data-id or data-value attributes tell the click handlers
 * what was pressed. The test in talks is exported so that live updates can mark a speaker by the
 * same rule as a full redraw.
 */
import type { ServerChannel } from '#common/records/server';
import type { CallParticipant, Chat } from '#common/types';
import { isMe } from '#core/state';
import { avatar } from '#kit/avatar';
import { each, type Html, html } from '#kit/html';
import { type IconName, icon } from '#kit/icons';
import { isVoice } from '../channels/grouping';
import type { ServerView } from '../page/view';
import { activityHtml } from '../people/activity';

const sign = (name: IconName, text: string, cls = ''): Html =>
  html`<span class="srv-mark ${cls}" role="img" title="${text}" aria-label="${text}">${icon(name, 18)}</span>`;

/**
 * A speaking flag can outlast the moment of muting, so a muted person never counts as talking.
 */
export const talks = ({ speaking, muted }: CallParticipant): boolean => !!speaking && !muted;

/**
 * Exactly one of the three sound marks is drawn: deaf wins over muted, and the speaker mark is
 * left for those who are neither. The camera mark gives way to the tag of a shared screen. A
 * nickname on the server replaces the name.
 */
function personRow({ nicks }: Chat, person: CallParticipant): Html {
  const { id, name, activity, screen, video, deaf, muted } = person;
  return html`
    <button class="srv-who ${talks(person) && 'speaking'} ${isMe(person) && 'me'}" data-act="person" data-value="${id}">
      ${avatar(person, 24)}
      <span class="grow"><span class="name">${nicks?.[id] ?? name}</span>${activityHtml(activity, 'name')}</span>
      ${screen && html`<span class="tag" title="Показывает экран — нажмите, чтобы смотреть">В ЭФИРЕ</span>`}
      ${(deaf && sign('headphonesOff', 'Не слышит')) || (muted && sign('micOff', 'Микрофон выключен')) || sign('speaker', 'Говорит', 'says')}
      ${video && !screen && sign('video', 'Камера включена')}
    </button>`;
}

/** The lines below a voice channel: the shared video, the status and the people in it. */
export function voiceLines({ chat }: ServerView, channel: ServerChannel): Html | false {
  const { id, voice, voice_status: status } = channel;
  const { participants = [], count = 0, watch } = voice ?? {};
  // A channel without a call gets a count of 0 from the defaults above, so it has lines only if it
  // has a status.
  if (!isVoice(channel) || !(watch || status || count)) return false;
  // The count may exceed the list of people: with a count of 12 and 10 listed, the last line says
  // that 2 more are there.
  const rest = count - participants.length;
  return html`
    <div class="srv-in" data-id="${id}">
      ${watch && html`<button class="srv-line live" data-act="open" data-id="${id}">🎬 Смотрят: ${watch.title || 'видео'}</button>`}
      ${status && html`<button class="srv-line" data-act="status" data-id="${id}">${status}</button>`}
      ${each(participants, (person) => personRow(chat, person))}
      ${rest > 0 && html`<p class="srv-line">и ещё ${rest}</p>`}
    </div>`;
}
