import { toast } from './toast';

/** Copies the text and says so; answers whether it did. */
export async function copyText(text: string, said = 'Скопировано'): Promise<boolean> {
  const copied = await writeClipboard(text).catch(() => copyByHand(text));
  if (copied) toast(said);
  return copied;
}

async function writeClipboard(text: string): Promise<boolean> {
  // Plain-http pages have no clipboard: this throws there.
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
