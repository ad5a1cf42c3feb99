import { type Html, html, none } from '#kit/html';
import { openOutside } from '#kit/outside';

const TILES = 'https://tile.openstreetmap.org';
const WEB_MAP = 'https://www.openstreetmap.org';

/** Shows a point in the device's map application, or on the web. */
export function openMap(lat: number, lng: number, zoom = 16): void {
  if (window.QuorvexNative) openOutside(`geo:${lat},${lng}?q=${lat},${lng}`);
  else openOutside(`${WEB_MAP}/?mlat=${lat}&mlon=${lng}#map=${zoom}/${lat}/${lng}`);
}

const TILE = 256;

/** The map tile of a point, and its position in the tile in pixels. */
export function tileAt(lat: number, lng: number, zoom: number): { column: number; row: number; dx: number; dy: number } {
  const n = 2 ** zoom;
  const phi = (lat * Math.PI) / 180;
  const x = ((lng + 180) / 360) * n;
  const y = ((1 - Math.log(Math.tan(phi) + 1 / Math.cos(phi)) / Math.PI) / 2) * n;
  const [column, row] = [Math.floor(x), Math.floor(y)];
  return { column, row, dx: (x - column) * TILE, dy: (y - row) * TILE };
}

/** A block of map tiles with the point in the middle. With `around` 1 it fills a box of 512 px, and each further step adds 512 px. */
export function mapTiles(lat: number, lng: number, zoom = 15, around = 1): Html {
  const { column, row, dx, dy } = tileAt(Number(lat), Number(lng), zoom);
  if (!Number.isFinite(column + row)) return none;
  const across = 2 * around + 1;
  const steps = Array.from({ length: across }, (_, step) => step - around);
  const tiles = steps.flatMap((down) =>
    steps.map(
      (right) =>
        html`<img src="${`${TILES}/${zoom}/${column + right}/${row + down}.png`}" alt="" loading="lazy" decoding="async" draggable="false">`,
    ),
  );
  const before = TILE * around;
  return html`<span class="tiles" aria-hidden="true" style="--n:${across};left:calc(50% - ${Math.round(before + dx)}px);top:calc(50% - ${Math.round(before + dy)}px)">${tiles}</span>`;
}
