import { ignore } from '#core/async';
import { hasNative, native } from '#core/platform';
import { copyText } from './clipboard';

/** Offers a link to other applications, or copies `copied` where that isn't possible. The Android app takes `text`. */
export async function shareOut(text: string, data: ShareData, copied = text): Promise<void> {
  if (hasNative('share')) return native('share', text);
  if (!navigator.share) return void (await copyText(copied, 'Ссылка скопирована'));
  // Rejects when the user closes the list of applications.
  await navigator.share(data).catch(ignore);
}
