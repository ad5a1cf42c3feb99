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

/** Switches the sound of the others on or off. Without it, the microphone is off as well; both come back as they were. */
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

/** Shows a toast when the camera can't be opened, unless the call has ended meanwhile. */
const wait = (call: GroupCall, camera: Promise<void>, refusal: string) => camera.catch(() => call.signal.aborted || toast(refusal));

function toggleCamera(call: GroupCall): unknown {
  const { devices } = call;
  const { sharing, picture, cameraOn } = devices;
  if (!sharing || !picture) return wait(call, devices.setCamera(!cameraOn), 'Нет доступа к камере');
  // During screen sharing, the camera button pauses the shared picture.
  picture.enabled = !picture.enabled;
  return undefined;
}

const invite = ({ mode, title }: GroupCall) =>
  shareToChats((chat) =>
    postText(chat.id, { type: 'text', text: `📞 Присоединяйтесь к ${mode === 'stream' ? 'эфиру' : 'звонку'} в ${quoted(title)}` }),
  );

/** The actions of the "more" button. */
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

/** Follows the orders of moderators. The user may switch the microphone on again, unless they have lost the right to speak. */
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

/** Adds the controls, hotkeys and rights of the user. This runs before any device opens, so that their settings count from the start. */
export function startActs(call: GroupCall, el: HTMLElement): void {
  const { actions, devices } = call;
  /** Viewers of a stream can't open a device. While the user is in another call, the first tap only returns to this one. */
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
