import type { AlbumItem, AlbumMedia, ContactMedia, PictureMedia, StoredFile } from '#common/types';
import * as check from '../base/check';
import { refuse } from '../base/refusal';
import type { Body } from '../base/routes';
import type { Area, Service } from '../base/service';
import { faceOf } from '../people/records';
import { uploaded } from '../uploads/files';
import type { Kind } from './kinds';

/** Files that can do harm when they are opened. */
const RISKY =
  /\.(?:apk|appimage|application|appref-ms|appx|appxbundle|bat|chm|cmd|com|command|cpl|deb|desktop|dmg|exe|hta|img|inf|iso|jar|jnlp|js|jse|lnk|msc|msi|msix|msp|pif|pkg|ps1|psm1|reg|rpm|run|scf|scr|sh|url|vb|vbe|vbs|vhd|vhdx|wsc|wsf|wsh|xll)$/i;

const number = (value: unknown, max: number): number | undefined =>
  typeof value === 'number' && value >= 0 && value <= max ? value : undefined;
const size = ({ w, h, duration, spoiler }: Body) => ({
  w: number(w, 100_000),
  h: number(h, 100_000),
  duration: number(duration, 1e6),
  spoiler: spoiler === true || undefined,
});

/** An uploaded file with the name, size and type that the service knows. */
export function fileOf(service: Service, sent: Body): StoredFile {
  const { url, file } = uploaded(service, sent.url);
  return { url, name: file.name, size: file.size, mime: file.mime };
}

/** A file that a conversation shows as a picture or video. */
function shown(service: Service, sent: Body): StoredFile {
  const file = fileOf(service, sent);
  return /^(?:image|video)\//.test(file.mime ?? '') ? file : refuse(400, 'Это можно отправить только файлом');
}

const picture: Kind<PictureMedia> = {
  check: (service, sent) => ({ ...shown(service, sent), ...size(sent), once: sent.once === true || undefined }),
};

function checkAlbum(service: Service, { items, spoiler }: Body): AlbumMedia {
  if (!Array.isArray(items) || items.length < 2 || items.length > 10) refuse(400, 'В альбоме от 2 до 10 снимков');
  const cells = items.map((item): AlbumItem => {
    const sent = check.fields(item, 'Альбом');
    return { type: sent.type === 'video' ? 'video' : 'image', url: shown(service, sent).url as string, ...size(sent) };
  });
  return { items: cells, spoiler: spoiler === true || undefined };
}

/** The basic kinds of messages. Others are declared in their own areas. */
export const kinds: Area['kinds'] = {
  text: { check: () => undefined },
  image: picture,
  gif: picture,
  video: picture,
  videonote: picture,
  voice: {
    check: (service, sent) => ({
      ...fileOf(service, sent),
      duration: number(sent.duration, 1e6),
      waveform: Array.isArray(sent.waveform) ? sent.waveform.slice(0, 200).map((level) => number(level, 1) ?? 0) : undefined,
    }),
  },
  audio: {
    check: (service, sent) => ({
      ...fileOf(service, sent),
      duration: number(sent.duration, 1e6),
      title: check.text(sent.title, 'Название', 200) || undefined,
      performer: check.text(sent.performer, 'Исполнитель', 200) || undefined,
    }),
  },
  file: {
    check: (service, sent) => {
      const found = fileOf(service, sent);
      const { virus } = uploaded(service, sent.url).file;
      if (virus) return { ...found, virus };
      return RISKY.test(found.name ?? '')
        ? { ...found, warn: 'Это программа. Она может навредить вашему устройству' }
        : { ...found, scan: 'clean' };
    },
  },
  album: { check: checkAlbum },
  contact: {
    check: ({ db }, sent) => {
      const user = sent.user_id ? db.get('users', check.id(sent.user_id, 'Пользователь')) : undefined;
      if (user) return { user_id: user.id, name: user.name };
      return { name: check.text(sent.name, 'Имя', 100, 1), phone: check.text(sent.phone, 'Телефон', 30, 1) };
    },
    // The card shows no more than the person's profile shows this reader.
    show(service, { media }, reader) {
      const card = media as ContactMedia;
      const user = service.db.get('users', card.user_id);
      if (!user) return { name: card.name, phone: card.phone };
      const { username, avatar, color } = faceOf(service, user, reader);
      return { user_id: user.id, name: card.name, username: username ?? undefined, avatar: avatar ?? undefined, color };
    },
  },
};
