/*
 * Holds the fixed parts of a new package and the templates that wrap changing content. Nothing
 * here escapes its input, so callers hand over finished XML or escaped text. Package.save takes
 * its parts from here, except for styles, numbering and media.
 */
import { DECLARATION, OPEN_XML, RELATIONS, WORD } from './names';

export const PACKAGE = `${OPEN_XML}/package/2006`;
export const OFFICE_TYPE = 'application/vnd.openxmlformats-officedocument.wordprocessingml';

/**
 * The picture extensions match those that loadPicture can return; another format needs its own
 * Default, or its type stays undeclared. The overrides name the parts for which the general XML
 * type is too vague.
 */
export const CONTENT_TYPES = `${DECLARATION}<Types xmlns="${PACKAGE}/content-types">\
<Default Extension="rels" ContentType="application/vnd.openxmlformats-package.relationships+xml"/>\
<Default Extension="xml" ContentType="application/xml"/>\
<Default Extension="png" ContentType="image/png"/>\
<Default Extension="jpg" ContentType="image/jpeg"/>\
<Default Extension="gif" ContentType="image/gif"/>\
<Override PartName="/word/document.xml" ContentType="${OFFICE_TYPE}.document.main+xml"/>\
<Override PartName="/word/styles.xml" ContentType="${OFFICE_TYPE}.styles+xml"/>\
<Override PartName="/word/numbering.xml" ContentType="${OFFICE_TYPE}.numbering+xml"/>\
<Override PartName="/docProps/core.xml" ContentType="application/vnd.openxmlformats-package.core-properties+xml"/>\
</Types>`;

export const relationsXml = (relations: string): string =>
  `${DECLARATION}<Relationships xmlns="${PACKAGE}/relationships">${relations}</Relationships>`;

export const PACKAGE_RELATIONS = relationsXml(
  `<Relationship Id="rId1" Type="${RELATIONS}/officeDocument" Target="word/document.xml"/>\
<Relationship Id="rId2" Type="${PACKAGE}/relationships/metadata/core-properties" Target="docProps/core.xml"/>`,
);

/**
 * Has no root element, because Package.save appends its own relations before it wraps them all.
 * Targets are relative to the word folder.
 */
export const DOCUMENT_RELATIONS = `<Relationship Id="rId1" Type="${RELATIONS}/styles" Target="styles.xml"/>\
<Relationship Id="rId2" Type="${RELATIONS}/numbering" Target="numbering.xml"/>`;

export function corePropertiesXml(title: string): string {
  // Cuts the milliseconds, so 10:20:30.123Z becomes 10:20:30Z.
  const now = new Date().toISOString().replace(/\.\d+/, '');
  return `${DECLARATION}<cp:coreProperties xmlns:cp="${PACKAGE}/metadata/core-properties" xmlns:dc="http://purl.org/dc/elements/1.1/" \
xmlns:dcterms="http://purl.org/dc/terms/" xmlns:xsi="http://www.w3.org/2001/XMLSchema-instance">\
<dc:title>${title}</dc:title><dc:creator>Vantiro</dc:creator>\
<dcterms:created xsi:type="dcterms:W3CDTF">${now}</dcterms:created>\
<dcterms:modified xsi:type="dcterms:W3CDTF">${now}</dcterms:modified></cp:coreProperties>`;
}

/** An A4 page. */
const SECTION = `<w:sectPr><w:pgSz w:w="11906" w:h="16838"/>\
<w:pgMar w:top="1134" w:right="850" w:bottom="1134" w:left="1701" w:header="709" w:footer="709" w:gutter="0"/></w:sectPr>`;

/**
 * The prefixes for drawings are declared on the root, so pictureXml can use them without declaring
 * them. The section properties have to be the last child of the body.
 */
export const documentXml = (content: string): string =>
  `${DECLARATION}<w:document xmlns:w="${WORD}" xmlns:r="${RELATIONS}" \
xmlns:wp="${OPEN_XML}/drawingml/2006/wordprocessingDrawing" xmlns:a="${OPEN_XML}/drawingml/2006/main" \
xmlns:pic="${OPEN_XML}/drawingml/2006/picture"><w:body>${content}${SECTION}</w:body></w:document>`;
