/*
 * Asks outside servers to translate text or write down recordings, and hands on only trimmed,
 * shortened strings. Both exported requests go through one helper, which logs a failed request and
 * returns an empty object. The callers then find their field missing and refuse with words for the
 * user.
 */
import { readFile } from 'node:fs/promises';
import { refuse } from '../base/refusal';
import type { Service } from '../base/service';

/**
 * Servers for translations and transcripts, set in the environment. TRANSLATE_URL has the interface of LibreTranslate.
 * TRANSCRIBE_URL has OpenAI's `/v1/audio/transcriptions`, as whisper.cpp does.
 */

type Name = 'TRANSLATE_URL' | 'TRANSCRIBE_URL';

const TIMEOUT: Record<Name, number> = { TRANSLATE_URL: 15_000, TRANSCRIBE_URL: 120_000 };
const LONGEST = 20_000;

export const isSet = (name: Name): boolean => !!process.env[name];

async function ask<T>({ print }: Service, name: Name, path: string, body: FormData | string): Promise<Partial<T>> {
  // For a form, `fetch` writes the header itself, as only it knows the boundary between the parts.
  const headers = typeof body === 'string' ? { 'Content-Type': 'application/json' } : undefined;
  try {
    // An address set with a slash at its end would otherwise give `//translate`.
    const address = `${process.env[name]?.replace(/\/+$/, '')}${path}`;
    const answer = await fetch(address, { method: 'POST', headers, body, signal: AbortSignal.timeout(TIMEOUT[name]) });
    // `Object` turns a JSON `null` into an empty object, so callers can read fields without a
    // check.
    if (answer.ok) return Object(await answer.json());
    print(`${name} answered ${answer.status}`);
  } catch (error) {
    print(`${name}: ${error instanceof Error ? error.message : error}`);
  }
  return {};
}

/**
 * Anything but a string becomes empty, just like blank text, so one `||` handles both.
 */
const wordsOf = (said: unknown): string => (typeof said === 'string' ? said.trim().slice(0, LONGEST) : '');

export async function translated(service: Service, q: string, target: string): Promise<{ text: string; from?: string }> {
  const body = JSON.stringify({ q, source: 'auto', target, format: 'text' });
  const answer = await ask<{ translatedText: unknown; detectedLanguage: { language?: unknown } | null }>(
    service,
    'TRANSLATE_URL',
    '/translate',
    body,
  );
  const from = wordsOf(answer.detectedLanguage?.language).slice(0, 10);
  return { text: wordsOf(answer.translatedText) || refuse(502, 'Перевести не получилось. Попробуйте позже'), from: from || undefined };
}

export async function writtenDown(service: Service, path: string, name: string, type: string): Promise<string> {
  const body = new FormData();
  body.set('file', new Blob([await readFile(path)], { type }), name);
  body.set('model', 'whisper-1');
  body.set('response_format', 'json');
  const { text } = await ask<{ text: unknown }>(service, 'TRANSCRIBE_URL', '/v1/audio/transcriptions', body);
  // An answer without text is the server's failure, while blank text means that nothing was heard.
  if (typeof text !== 'string') refuse(502, 'Расшифровать не получилось. Попробуйте позже');
  return wordsOf(text) || refuse(422, 'В записи не слышно слов');
}
