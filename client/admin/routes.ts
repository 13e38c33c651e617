import type { Feature } from '../shell/feature';

/** The staff panel is a document of its own: the main page has no view of it. */
export const admin: Feature = {};
