import { ignore } from '#core/async';
import { hasNative, native } from '#core/platform';
import { copyText } from './clipboard';

/** Offers a link to the other applications of the device, with its words in `text`. Where there is no way to them, `copied` is. */
export async function shareOut(text: string, data: ShareData, copied = text): Promise<void> {
  if (hasNative('share')) return native('share', text);
  if (!navigator.share) return void (await copyText(copied, 'Ссылка скопирована'));
  // Whoever closes the list of applications has changed their mind.
  await navigator.share(data).catch(ignore);
}
