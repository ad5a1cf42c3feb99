/*
 * Lets a bot read its own profile and change its settings. The setters rename parameters to the
 * fields of `changeBot` and pass the values on unchecked by this code, so any checks are up to
 * that function.
 */
import type { Body } from '../base/routes';
import { changeBot, settingsOf } from '../bots/mine';
import type { BotCall } from './call';
import { personOf } from './records';

/** Methods for a bot's own profile and settings. */

const change = ({ service, bot }: BotCall, body: Body): void => void changeBot(service, bot, body);

export const ownMethods: Record<string, (call: BotCall) => unknown> = {
  getMe: ({ service, bot }) => ({
    ...personOf(service, bot),
    supports_inline_queries: !!settingsOf(service, bot).inline,
  }),
  getMyCommands: ({ bot }) => bot.bot_commands ?? [],
  setMyCommands: (call) => change(call, { commands: call.params.commands }),
  deleteMyCommands: (call) => change(call, { commands: [] }),
  setMyName: (call) => change(call, { name: call.params.name }),
  setMyDescription: (call) => change(call, { description: call.params.description }),
  setMyShortDescription: (call) => change(call, { about: call.params.short_description }),
  setWebhook: (call) => change(call, { webhook: call.params.url }),
  deleteWebhook: (call) => change(call, { webhook: '' }),
  setChatMenuButton: (call) => {
    const { text, web_app } = (call.params.menu_button ?? {}) as { text?: string; web_app?: { url?: string } };
    // A menu button without a mini-app address, or no `menu_button` at all, sets the menu to null.
    change(call, { menu: web_app?.url ? { text, url: web_app.url } : null });
  },
};
