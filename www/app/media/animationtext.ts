import { mediaUrl, unproxy } from '#core/address';

/** How many animations stay in memory, so that scrolling back loads nothing. */
const KEPT = 120;
/** The most bytes of an unpacked animation. A few packed bytes could otherwise fill the memory. */
const MOST = 8 * 1024 * 1024;

const texts = new Map<string, Promise<string>>();

/** The JSON text of a vector animation, packed or not. */
export function animationText(address: string): Promise<string> {
  let text = texts.get(address);
  if (!text) {
    text = load(address);
    texts.set(address, text);
    text.catch(() => texts.delete(address));
    if (texts.size > KEPT) texts.delete(texts.keys().next().value!);
  }
  return text;
}

async function get(address: string): Promise<Response> {
  const answer = await fetch(address);
  if (!answer.ok) throw new Error(`HTTP ${answer.status}`);
  return answer;
}

async function load(address: string): Promise<string> {
  const file = await (await get(address)).blob();
  const [first, second] = new Uint8Array(await file.slice(0, 2).arrayBuffer());
  if (first !== 0x1f || second !== 0x8b) return file.text();
  if (typeof DecompressionStream === 'function') return unpack(file);
  // The service unpacks animations for browsers without `DecompressionStream`.
  const source = unproxy(address);
  return (await get(mediaUrl(`${source}${source.includes('?') ? '&' : '?'}json=1`))).text();
}

async function unpack(file: Blob): Promise<string> {
  const reader = file.stream().pipeThrough(new DecompressionStream('gzip')).getReader();
  const parts: Uint8Array<ArrayBuffer>[] = [];
  for (let size = 0; ; ) {
    const { done, value } = await reader.read();
    if (done) return new Blob(parts).text();
    size += value.length;
    if (size > MOST) throw await reader.cancel().then(() => new Error('The animation is too large'));
    parts.push(value);
  }
}
