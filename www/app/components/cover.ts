import { mediaUrl } from '#core/address';
import { type Html, html } from '#kit/html';
import './cover.css';

/** The picture or video at the top of a profile. */
export function cover(address: string | null | undefined): Html | null {
  if (!address) return null;
  const url = mediaUrl(address);
  return html`<div class="p-cover">${
    /\.(?:mp4|webm|mov)$/i.test(address)
      ? html`<video src="${url}" muted loop autoplay playsinline disablepictureinpicture></video>`
      : html`<img src="${url}" alt="">`
  }</div>`;
}
