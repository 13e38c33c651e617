import { HOUR_MS } from '../../common/time';
import type { Feature } from '../core/feature';
import { callRoutes, endStaleCalls } from './calls/calls';
import { emptyVoiceRooms, voiceRoomRoutes } from './calls/voice-rooms';
import { conversationRoutes } from './messages/conversations';
import { forgetUnsentFiles, messageRoutes } from './messages/messages';
import { groupRoutes } from './rooms/groups';
import { meetupRoutes } from './rooms/meetups';
import { groupMemberRoutes } from './rooms/members';
import { groupTalkRoutes } from './rooms/messages';

export const conversationsFeature: Feature = {
  routes: [conversationRoutes, messageRoutes, callRoutes, voiceRoomRoutes, groupRoutes, groupMemberRoutes, groupTalkRoutes, meetupRoutes],
  jobs: [
    { everyMs: HOUR_MS, run: forgetUnsentFiles },
    { everyMs: 1000, run: endStaleCalls },
    { everyMs: 1000, run: emptyVoiceRooms },
  ],
};
