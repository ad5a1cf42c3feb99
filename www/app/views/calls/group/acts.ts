import { quoted } from '#common/format';
import { shareToChats } from '#components/pickers';
import { turnTo } from '#core/calls';
import { postText } from '#core/messages/outbox';
import { actionSheet } from '#kit/sheet';
import { toast } from '#kit/toast';
import { phone } from '../phone';
import { openVoiceSettings } from '../screens';
import type { GroupCall } from './call';
import { applyHotkeys, startKeys } from './keys';
import { startRecorder } from './recording';
import { toggleScreen } from './share';
import { followSpeakers } from './speaking';
import { applyPtt, followTalkButton } from './talk';

/** Whether the user hears the others. Without them, nobody hears the user either; then all is as it was before. */
function setDeaf(call: GroupCall, deaf: boolean): void {
  if (deaf === call.deaf) return;
  Object.assign(call, { deaf, talking: false });
  call.sound(deaf ? 'deaf' : 'undeaf');
}

function toggleMic(call: GroupCall): unknown {
  if (call.noSpeak) return void toast('В этом канале у вас нет права говорить');
  if (call.ptt) return void toast('Включён режим рации — держите клавишу или кнопку «Держите»');
  if (call.deaf) return setDeaf(call, false);
  const { devices } = call;
  call.silent = !call.muted;
  if (devices.micGone) return wait(call, devices.switchMic(), 'Нет доступа к микрофону');
  call.sound(call.silent ? 'mute' : 'unmute');
  return undefined;
}

/** Waits for a camera. One that can't be had is told, as long as anybody wants it. */
const wait = (call: GroupCall, camera: Promise<void>, refusal: string) => camera.catch(() => call.signal.aborted || toast(refusal));

function toggleCamera(call: GroupCall): unknown {
  const { devices } = call;
  const { sharing, picture, cameraOn } = devices;
  if (!sharing || !picture) return wait(call, devices.setCamera(!cameraOn), 'Нет доступа к камере');
  // The screen stands in its place: the others see nothing of it for a while.
  picture.enabled = !picture.enabled;
  return undefined;
}

const invite = ({ mode, title }: GroupCall) =>
  shareToChats((chat) =>
    postText(chat.id, { type: 'text', text: `📞 Присоединяйтесь к ${mode === 'stream' ? 'эфиру' : 'звонку'} в ${quoted(title)}` }),
  );

/** What is done less often. */
async function openMore(call: GroupCall): Promise<void> {
  const { actions, mode, title, recording } = call;
  const record = recording
    ? { label: 'Остановить запись', sub: 'Запись сохранится в «Избранное»' }
    : { label: 'Записать звонок', sub: 'Звук всех участников' };
  const run = await actionSheet<() => unknown>(
    [
      'MediaRecorder' in window && { ...record, icon: 'record', value: actions.record },
      mode !== 'stream' && { label: 'Отправить чаевые участнику', icon: 'coins', value: actions.tip },
      actions.watch && { label: 'Смотреть вместе', sub: 'YouTube или видео — синхронно у всех', icon: 'play', value: actions.watch },
      { label: 'Пригласить в звонок', icon: 'share', value: () => invite(call) },
      {
        label: 'Микрофон и динамики',
        sub: 'Выбор устройств, проверка микрофона, громкость',
        icon: 'settings',
        value: actions.settings,
      },
    ],
    title,
  );
  await run?.();
}

/** What moderators take away. The user may turn the microphone on again, unless they may only listen. */
function obeyModerators(call: GroupCall): void {
  const obey = (frame: 'gcall:forcemute' | 'gcall:forcedeaf' | 'gcall:novideo' | 'gcall:noscreen', text: string, run: () => void) =>
    call.hear(frame, () => {
      run();
      call.changed();
      toast(text);
    });
  obey('gcall:forcemute', 'Администратор выключил вам микрофон', () => {
    if (!call.muted) call.sound('mute');
    Object.assign(call, { silent: true, talking: false });
  });
  obey('gcall:forcedeaf', 'Модератор отключил вам звук', () => setDeaf(call, true));
  obey('gcall:novideo', 'В этом канале вам нельзя включать камеру', () => {
    call.rights = { ...call.rights, can_video: false };
  });
  obey('gcall:noscreen', 'В этом канале вам нельзя показывать экран', () => {
    call.rights = { ...call.rights, can_stream: false };
    call.devices.share(null);
  });
}

/** Puts a call into the user's hands. Before any device opens, it is known what they want and may. */
export function startActs(call: GroupCall, el: HTMLElement): void {
  const { actions, devices } = call;
  /** Whoever only watches opens nothing, whichever way they ask. Whoever is in another call comes back by any of these, to what they had here. */
  const taking = (act: () => unknown) => () => (call.away ? turnTo('group') : call.viewer || act());
  Object.assign(actions, {
    mute: taking(() => toggleMic(call)),
    deaf: taking(() => setDeaf(call, !call.deaf)),
    speaker() {
      call.speaker = !call.speaker;
      phone.speak(call, call.speaker);
    },
    cam: taking(() => toggleCamera(call)),
    flip: taking(() => wait(call, devices.flip(), 'Не удалось переключить камеру')),
    screen: taking(() => toggleScreen(call)),
    settings: () => openVoiceSettings(),
    more: () => openMore(call),
  });
  obeyModerators(call);
  followSpeakers(call);
  startRecorder(call);
  startKeys(call);
  followTalkButton(call, el);
  applyPtt(call);
  applyHotkeys(call);
  call.changed();
}
