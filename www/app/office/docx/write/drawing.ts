/*
 * Turns an image element into a run of the document by looking up its loaded picture and
 * registering it with the file, whose answer supplies the ids in the XML.
 */
import type { References } from './package';

/**
 * An inch has 914400 EMU and 96 CSS pixels, so 40 px become 381000.
 */
const EMU_PER_PIXEL = 9525;

/** The run with a picture, or "" for one that couldn't be loaded. */
export function pictureXml(image: HTMLElement, file: References): string {
  const picture = file.pictures.get(image);
  if (!picture) return '';
  // Comes after the check, so a lost picture leaves no relation or media behind.
  const { id, number, name } = file.addPicture(picture);
  const [cx, cy] = [picture.width * EMU_PER_PIXEL, picture.height * EMU_PER_PIXEL];
  return (
    '<w:r><w:drawing><wp:inline distT="0" distB="0" distL="0" distR="0">' +
    `<wp:extent cx="${cx}" cy="${cy}"/><wp:docPr id="${number}" name="Picture ${number}"/>` +
    '<a:graphic><a:graphicData uri="http://schemas.openxmlformats.org/drawingml/2006/picture"><pic:pic>' +
    `<pic:nvPicPr><pic:cNvPr id="${number}" name="${name}"/><pic:cNvPicPr/></pic:nvPicPr>` +
    `<pic:blipFill><a:blip r:embed="${id}"/><a:stretch><a:fillRect/></a:stretch></pic:blipFill>` +
    `<pic:spPr><a:xfrm><a:off x="0" y="0"/><a:ext cx="${cx}" cy="${cy}"/></a:xfrm><a:prstGeom prst="rect"><a:avLst/></a:prstGeom></pic:spPr>` +
    '</pic:pic></a:graphicData></a:graphic></wp:inline></w:drawing></w:r>'
  );
}
