import type { Chat, MediaOf } from '#common/types';
import { api } from '#core/api';
import { bus } from '#core/bus';
import { upsertChat } from '#core/chats/chats';
import { postText } from '#core/messages/outbox';
import { socket } from '#core/net/socket';
import { upload } from '#core/net/upload';
import { state } from '#core/state';
import { modal } from '#kit/dialog';
import { wouldLose } from '#kit/loss';
import { toast } from '#kit/toast';
import { Recorder } from '#media/recording/recorder';
import { soundGraph } from '../voice/sounds';
import type { GroupCall } from './call';

/** A file with fewer bytes than this contains no speech. */
const LEAST = 2000;

/** Records several voices into one file. They may come and go during the recording. */
class Mix extends Recorder {
  private readonly sources = new Map<MediaStreamTrack, AudioNode>();
  /** Without a constant source, pauses in which nobody is connected would be missing in the file. */
  private readonly silence = new ConstantSourceNode(soundGraph(), { offset: 0 });

  constructor(private readonly all = soundGraph().createMediaStreamDestination()) {
    super({
      devices: all.stream,
      types: ['audio/webm;codecs=opus', 'audio/webm', 'audio/mp4'],
      bits: { audioBitsPerSecond: 64_000 },
      slice: 1000,
      type: 'audio/webm',
    });
    this.silence.connect(all);
    this.silence.start();
  }

  /** Sets the voices to record. */
  take(voices: readonly MediaStreamTrack[]): void {
    for (const [track, source] of this.sources) {
      if (voices.includes(track)) continue;
      source.disconnect();
      this.sources.delete(track);
    }
    for (const track of voices) {
      if (this.sources.has(track)) continue;
      try {
        const source = soundGraph().createMediaStreamSource(new MediaStream([track]));
        source.connect(this.all);
        this.sources.set(track, source);
      } catch {
        // A voice that can't be added is missing, but the recording goes on.
      }
    }
  }

  override cleanup(): void {
    super.cleanup();
    this.silence.disconnect();
    this.take([]);
  }
}

/** A recording and its protection against being lost. */
interface Taken {
  mix: Mix;
  /** Until this fires, the browser asks before it closes the page. */
  life: AbortController;
}

function take(): Taken {
  const taken: Taken = { mix: new Mix(), life: new AbortController() };
  const { signal } = taken.life;
  wouldLose(taken, true);
  signal.addEventListener('abort', () => wouldLose(taken, false));
  // Signing out discards the recording, and no question may hold it up.
  bus.on('page:end', () => taken.life.abort(), { signal });
  return taken;
}

/** Sends a recording to the user's saved messages. If that fails, it is kept until it succeeds or the user deletes it. */
async function save(blob: Blob, about: Omit<MediaOf['audio'], 'url'>, signal: AbortSignal): Promise<void> {
  const name = `call-${Date.now()}.weba`;
  let url = '';
  while (!signal.aborted) {
    try {
      toast('Сохраняю запись…');
      url ||= (await upload(blob, name, undefined, signal)).url;
      const { id } = upsertChat(await api.post<Chat>('/api/chats/private', { user_id: state.me?.id }));
      const media = { ...about, url };
      const sent = await postText(id, { type: 'audio', media, topic_id: 0, saved_folder: null }, { media });
      // Offline, the message waits in the outbox like any other.
      if (sent === 'sent') toast('Запись сохранена в «Избранное» 🎙');
      return;
    } catch (error) {
      if (signal.aborted) return;
      const again = await modal<boolean>({
        title: 'Запись звонка',
        text: `Не удалось сохранить запись: ${(error as Error).message}`,
        buttons: [
          { label: 'Удалить', value: false, cls: 'danger' },
          { label: 'Повторить', value: true, cls: 'primary' },
        ],
      });
      if (again === false) return;
      // The dialog was closed without an answer: the next connection tries again.
      if (again === null) await new Promise<void>((online) => bus.on('ws:open', () => online(), { signal }));
    }
  }
}

async function finish({ mix, life }: Taken, title: string): Promise<void> {
  const recorded = await mix.stop();
  if (recorded && recorded.blob.size >= LEAST) {
    const performer = new Date().toLocaleString('ru-RU', { day: 'numeric', month: 'long', hour: '2-digit', minute: '2-digit' });
    const about = { title: `Запись: ${title}`, performer, duration: Math.round(recorded.duration), name: 'call.weba' };
    await save(recorded.blob, about, life.signal);
  }
  life.abort();
}

/** Lets the user record all participants. The recording ends with the call. */
export function startRecorder(call: GroupCall): void {
  const { actions, chatId, devices, peers, title, signal } = call;
  let taken: Taken | null = null;
  const listen = () => {
    const heard = [...peers].filter(([id]) => call.takes(id, 'mic'));
    const voices = [devices.mic, ...heard.map(([, { tracks }]) => tracks.get('mic'))];
    taken?.mix.take(voices.filter((track) => !!track));
  };
  const stop = () => {
    if (taken) void finish(taken, title);
    taken = null;
    call.recording = false;
  };
  actions.record = async () => {
    if (taken) return stop();
    try {
      taken = take();
      listen();
      await taken.mix.start();
    } catch {
      taken?.life.abort();
      taken = null;
      return void toast('Запись недоступна на этом устройстве');
    }
    call.recording = true;
    socket.send('live:chat', { chat_id: chatId, text: '🔴 Звонок записывается' });
    toast('Запись началась');
  };
  call.onChange(listen);
  signal.addEventListener('abort', stop);
}
