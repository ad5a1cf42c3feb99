/** The XML declaration, and the namespaces of the format. */
export const DECLARATION = '<?xml version="1.0" encoding="UTF-8" standalone="yes"?>\n';
export const OPEN_XML = 'http://schemas.openxmlformats.org';
export const WORD = `${OPEN_XML}/wordprocessingml/2006/main`;
export const RELATIONS = `${OPEN_XML}/officeDocument/2006/relationships`;
