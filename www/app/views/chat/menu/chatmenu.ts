/*
 * Gathers the entries that features offer for an open chat's menu and puts them in one fixed
 * order.
 */
import { choicesOf, gather, offer } from '../feature';
import type { ChatView } from '../view';

const ORDER =
  'allTopics muteTopic editTopic closeTopic info manage search media mute theme autoDelete scheduled lock hide donate wallpaper secret ' +
  'giveaway subscription stream voiceRoom slowMode block report clear leave';

/**
 * Worked out on each call, so the button and the menu follow the view as it is then.
 */
const choices = (view: ChatView) => choicesOf(gather('chatMenu'), ORDER, view);

/** Without any line, the menu's button is hidden. */
export const hasChatMenu = (view: ChatView): boolean => choices(view).length > 0;

export const openChatMenu = (view: ChatView): Promise<void> => offer(choices(view));
