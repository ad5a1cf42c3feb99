import { offered } from '#core/device/installprompt';
import { toast } from '#kit/toast';
import { isIOS } from './device';

/** Installs the application as far as this browser lets a page do it. Answers whether the user agreed. */
export async function installApp(): Promise<boolean> {
  const { prompt } = offered;
  if (prompt) {
    // The browser shows it once only.
    offered.prompt = undefined;
    try {
      await prompt.prompt();
      return (await prompt.userChoice).outcome === 'accepted';
    } catch {
      return false;
    }
  }
  if (isIOS) (await import('./guide')).iosGuide();
  else toast('Откройте меню браузера → «Установить приложение» или «Добавить на главный экран»', 5000);
  return false;
}
