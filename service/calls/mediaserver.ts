import { createHmac } from 'node:crypto';
import type { CallMode } from '#common/types';
import * as check from '../base/check';
import { refuse } from '../base/refusal';
import type { Service } from '../base/service';
import { changeSettings, setting } from '../duty/settings';
import { faceOf } from '../people/records';
import { chatOf } from './places';
import { relaysFor } from './relays';
import { type Participant, roomsOf } from './rooms';

export interface MediaServer {
  url: string;
  key: string;
  secret: string;
}

/** Tokens are valid for so many seconds. The media server renews those of people in a room. */
const VALID = 600;

/** The most participants without a media server, where each device sends to all others. */
export const MOST: Record<CallMode, number> = { call: 8, room: 20, stream: 16 };

/** The media server from the settings in the environment. */
const given = (): MediaServer | null => {
  const { MEDIA_URL: url, MEDIA_KEY: key, MEDIA_SECRET: secret } = process.env;
  return url && key && secret ? { url, key, secret } : null;
};

/** The media server, unless the staff has turned it off. */
export const mediaServer = (service: Service): MediaServer | null => (setting(service, 'media_server') ? given() : null);

const base64url = (value: object): string => Buffer.from(JSON.stringify(value)).toString('base64url');

export function sign(claims: object, secret: string): string {
  const text = `${base64url({ alg: 'HS256', typ: 'JWT' })}.${base64url(claims)}`;
  return `${text}.${createHmac('sha256', secret).update(text).digest('base64url')}`;
}

/** The name of a call's room on the media server. */
export const roomName = (id: number): string => `chat ${id}`;

/** What a participant may send, in the media server's words. */
export function sourcesOf({ viewer, rights: { can_speak, can_video, can_stream } }: Participant): string[] {
  if (viewer) return [];
  const may = [can_speak && ['microphone'], can_video && ['camera'], can_stream && ['screen_share', 'screen_share_audio']];
  return may.flatMap((sources) => sources || []);
}

/** Requests for relays and for a place on the media server. */
export function ways(service: Service): void {
  const { routes } = service;

  routes.on('GET /api/ice', ({ me }) => relaysFor(me.id));

  routes.on('GET /api/live/config', () => {
    const livekit = !!mediaServer(service);
    return {
      livekit,
      livekit_installed: !!given(),
      limits: livekit ? { call: 100, stream: 10_000 } : { call: MOST.call, stream: MOST.stream - 1 },
    };
  });
  routes.on('POST /api/admin/livekit', ({ me, body }) => {
    changeSettings(service, me, 'settings', { media_server: body.enabled });
  });

  routes.on('POST /api/live/token', ({ me, body }) => {
    const { url, key, secret } = mediaServer(service) ?? refuse(404, 'Медиасервер не настроен');
    const chat_id = chatOf(body);
    check.oneOf(body.mode, ['call', 'room', 'stream'], 'Вид звонка');
    const room = roomsOf(service).get(chat_id);
    // `gcall:join` has already checked whether they may take part.
    const participant = room?.people.get(me.id) ?? refuse(403, 'Сначала войдите в звонок');
    const canPublishSources = sourcesOf(participant);
    const can_publish = canPublishSources.length > 0;
    const { name, avatar, color } = faceOf(service, me);
    const now = Math.floor(Date.now() / 1000);
    const video = {
      room: roomName(chat_id),
      roomJoin: true,
      canPublish: can_publish,
      canPublishSources,
      canSubscribe: true,
      canPublishData: false,
    };
    const claims = {
      iss: key,
      sub: String(me.id),
      nbf: now - 60,
      exp: now + VALID,
      name,
      metadata: JSON.stringify({ avatar, color }),
      video,
    };
    return { url, token: sign(claims, secret), can_publish };
  });
}
