import { TOOL_NAMES } from '../../../common/tools';

/** Each tool's key and name. */
export const FEATURES_UI = Object.entries(TOOL_NAMES);
