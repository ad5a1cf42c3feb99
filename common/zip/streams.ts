type Bytes = Uint8Array<ArrayBuffer>;

const PIECE = 32 * 1024;
const LONGEST_MS = 10;

/** Streams a large text or file in pieces, with pauses in which the page can react. */
export function streamed<T extends string | Bytes>(data: T): ReadableStream<T> {
  let at = 0;
  let since = performance.now();
  return new ReadableStream({
    async pull(controller) {
      if (performance.now() - since > LONGEST_MS) {
        await new Promise((done) => setTimeout(done));
        since = performance.now();
      }
      if (at < data.length) controller.enqueue(data.slice(at, (at += PIECE)) as T);
      else controller.close();
    },
  });
}

/** Collects a whole stream. Fails if it is longer than `most`. */
export async function collected(stream: ReadableStream<Bytes>, most = Number.POSITIVE_INFINITY): Promise<Bytes> {
  const reader = stream.getReader();
  const parts: Bytes[] = [];
  let length = 0;
  for (let next = await reader.read(); !next.done; next = await reader.read()) {
    parts.push(next.value);
    length += next.value.length;
    if (length > most) {
      await reader.cancel();
      throw new Error('Файл слишком большой');
    }
  }
  const whole = new Uint8Array(length);
  let at = 0;
  for (const part of parts) {
    whole.set(part, at);
    at += part.length;
  }
  return whole;
}
