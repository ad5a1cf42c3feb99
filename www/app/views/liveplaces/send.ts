/*
 * Finds the device's position, shows it on a map in a sheet, and then either posts it once or
 * starts a live location from it. Nothing goes to the chat until a button in the sheet is pressed.
 * The position is determined once and kept in `place`, so both buttons use exactly what the user
 * has seen.
 */
import type { LocationMedia } from '#common/types';
import { mapTiles } from '#components/map';
import { after, sleep } from '#core/async';
import { showError } from '#kit/actions';
import { during } from '#kit/during';
import { $, html } from '#kit/html';
import { icon } from '#kit/icons';
import { sheet } from '#kit/sheet';
import { toast } from '#kit/toast';
import type { Where } from './screens';
import { postPlace, startLive } from './share';
import { lastPlace } from './tracker';
import './liveplaces.css';

/** How long to wait for a new position, in ms. */
const PATIENCE = 2000;
const NO_ACCESS = 'Нет доступа к геолокации — разрешите в настройках';

/**
 * Wraps the callback API in a promise. A position up to a minute old is accepted, and after 15
 * seconds without one the promise rejects.
 */
const askPosition = (): Promise<GeolocationCoordinates> =>
  new Promise((found, failed) =>
    navigator.geolocation.getCurrentPosition(({ coords }) => found(coords), failed, {
      enableHighAccuracy: true,
      timeout: 15_000,
      maximumAge: 60_000,
    }),
  );

/** While a live location is shared, browsers report a position only after the device has moved. Otherwise the last one is used. */
function findPosition(): Promise<GeolocationCoordinates> {
  const asked = askPosition();
  const known = lastPlace();
  // With a known position the wait lasts `PATIENCE` at most, and an error of the request also
  // yields the known one. Without it the request alone decides, and its error reaches `sendPlace`.
  return known ? Promise.race([asked.catch(() => known), sleep(PATIENCE).then(() => known)]) : asked;
}

/** Rounds a coordinate to about ten centimetres. */
const round = (degrees: number): number => Number(degrees.toFixed(6));

/** Shows the user their position before anything is sent. */
export async function sendPlace(where: Where, mayShare: boolean): Promise<void> {
  if (!navigator.geolocation) return void toast('Геолокация недоступна');
  let place: LocationMedia;
  try {
    const { latitude, longitude, accuracy } = await during('Определяю местоположение…', findPosition);
    place = { lat: round(latitude), lng: round(longitude), accuracy };
  } catch (error) {
    // Code 1 is PERMISSION_DENIED. An unavailable position (2) and a timeout (3) get the general
    // message.
    const refused = (error as GeolocationPositionError).code === 1;
    return void toast(refused ? NO_ACCESS : 'Не удалось определить местоположение');
  }

  const { el, close } = sheet({
    title: 'Геопозиция',
    body: html`
      <div class="live-map low">${mapTiles(place.lat!, place.lng!)}<span class="pin">${icon('location', 40)}</span></div>
      <p class="note">Точность: ~${Math.round(place.accuracy ?? 0)} м</p>`,
    foot: html`
      <button type="button" class="btn primary wide">Отправить текущую геопозицию</button>
      ${
        mayShare &&
        html`<button type="button" class="btn wide live-share">${icon('live', 20)}Транслировать геопозицию</button>
          <p class="note">Собеседники будут видеть, как вы перемещаетесь, — 15 минут, 1 час или 8 часов.</p>`
      }`,
  });
  // The second button is drawn only if `mayShare` is true, so `share` may be empty and is tested
  // below.
  const [send, share] = [$('.btn.primary', el)!, $('.live-share', el)];
  send.onclick = () => {
    close();
    postPlace(where, place).catch(showError);
  };
  if (share)
    share.onclick = () => {
      close();
      // `startLive` opens a sheet of its own, so it begins 250 ms after this one was told to
      // close.
      after(250, () => void startLive(where, place));
    };
}
