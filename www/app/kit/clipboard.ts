import { toast } from './toast';

/** Copies a text and shows a toast. Returns whether it worked. */
export async function copyText(text: string, notice = 'Скопировано'): Promise<boolean> {
  const copied = await writeClipboard(text).catch(() => copyByHand(text));
  if (copied) toast(notice);
  return copied;
}

async function writeClipboard(text: string): Promise<boolean> {
  // Throws on pages over plain http, which have no clipboard.
  await navigator.clipboard.writeText(text);
  return true;
}

function copyByHand(text: string): boolean {
  const before = document.activeElement as HTMLElement | null;
  const area = document.createElement('textarea');
  area.value = text;
  area.style.cssText = 'position:fixed;opacity:0';
  document.body.append(area);
  area.select();
  const copied = document.execCommand('copy');
  area.remove();
  before?.focus({ preventScroll: true });
  return copied;
}
