import { offered } from '#core/device/installprompt';
import { toast } from '#kit/toast';
import { isIOS } from './device';

/** Shows the browser's dialog for installing the page. Returns whether the user has accepted. */
export async function installApp(): Promise<boolean> {
  const { prompt } = offered;
  if (prompt) {
    // The browser allows only one `prompt()` for each event.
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
