/*
 * Offers the menu of an open mini-app as an action sheet and runs the handler whose key equals the
 * value of the picked entry. The entries for settings and for withheld permissions appear only
 * when the window's `hasSettings` and `held` call for them.
 */
import { openLink } from '#components/links';
import { actionSheet } from '#kit/sheet';
import { openUser } from '#screens';
import { trust } from './features';
import type { AppWindow } from './window';

const together = new Intl.ListFormat('ru');

/** The menu of a mini-app. */
export async function more(app: AppWindow): Promise<void> {
  const { bot, url, held, hasSettings } = app;
  const acts = {
    settings: () => app.send('settings_button_pressed'),
    refresh: app.reload,
    trust: () => {
      // The grant has to come before the reload: `featuresOf` withholds nothing from a bot that is
      // already in the set.
      trust(bot.id);
      return app.reload();
    },
    outside: () => openLink(url),
    bot: () => {
      app.close();
      void openUser(bot.id);
    },
    close: app.leave,
  };
  const picked = await actionSheet<keyof typeof acts>(
    [
      hasSettings && { icon: 'settings', label: 'Настройки', value: 'settings' },
      { icon: 'refresh', label: 'Обновить', value: 'refresh' },
      held.length > 0 && { icon: 'eye', label: `Разрешить ${together.format(held)}`, sub: 'Приложение откроется заново', value: 'trust' },
      { icon: 'globe', label: 'Открыть в браузере', value: 'outside' },
      { icon: 'bot', label: 'Профиль бота', value: 'bot' },
      { icon: 'close', label: 'Закрыть', value: 'close' },
    ],
    bot.name,
  );
  // The page may have closed its window meanwhile.
  if (picked && !app.signal.aborted) await acts[picked]();
}
