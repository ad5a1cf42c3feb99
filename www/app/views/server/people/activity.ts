import { own } from '#common/own';
import type { ActivityStatus } from '#common/types';
import { type Html, html } from '#kit/html';

/** The kinds of activity, with the words before its name. */
export const ACTIVITIES: Record<ActivityStatus['kind'], { emoji: string; verb: string }> = {
  play: { emoji: '🎮', verb: 'Играет в' },
  listen: { emoji: '🎧', verb: 'Слушает' },
  watch: { emoji: '📺', verb: 'Смотрит' },
  stream: { emoji: '🔴', verb: 'Стримит' },
  custom: { emoji: '💬', verb: '' },
};

export function activityText(status: ActivityStatus | null | undefined): string {
  if (!status?.name) return '';
  const { emoji, verb } = own(ACTIVITIES, status.kind) ?? ACTIVITIES.play;
  return [emoji, verb, status.name].filter(Boolean).join(' ');
}

/** The activity below a person's name; null without one. */
export function activityHtml(status: ActivityStatus | null | undefined, cls = 'act-line'): Html | null {
  const text = activityText(status);
  return text ? html`<span class="${cls}" title="${text}">${text}</span>` : null;
}
