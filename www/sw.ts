/** Put here by the build: a name for this release, and its scripts, styles and fonts. */
declare const RELEASE: string;
declare const BUILT: string[];
