export { liveCaption } from './caption';
export { openLiveMap } from './map';
export { sendPlace } from './send';
export { stopLive } from './share';
