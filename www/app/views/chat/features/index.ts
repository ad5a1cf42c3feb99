import { addFeature, type Feature } from '../feature';

const found = import.meta.glob<Feature>(['./*.ts', '!./index.ts', '!./*.test.ts'], { eager: true, import: 'feature' });
for (const feature of Object.values(found)) addFeature(feature);
