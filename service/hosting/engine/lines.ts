import type { Readable, Writable } from 'node:stream';

/** The service and the processes of bots exchange JSON texts, one in each line. */

/** Reads a stream line by line. A longer line than `longest` closes it. */
export function receiveLines(stream: Readable, receive: (line: string) => void, longest = Number.POSITIVE_INFINITY): void {
  let parts: Buffer[] = [];
  let size = 0;
  stream.on('data', (part: Buffer) => {
    for (let from = 0; ; ) {
      const end = part.indexOf('\n', from);
      const piece = part.subarray(from, end < 0 ? part.length : end);
      size += piece.length;
      if (size > longest) return void stream.destroy(new Error('A line is too long'));
      parts.push(piece);
      if (end < 0) return;
      const line = Buffer.concat(parts).toString();
      parts = [];
      size = 0;
      from = end + 1;
      receive(line);
    }
  });
}

export function postLine(stream: Writable, message: object, done?: () => void): void {
  if (stream.writable) stream.write(`${JSON.stringify(message)}\n`, done);
}
