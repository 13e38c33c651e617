import { HOUR_MS, MINUTE_MS } from '../../common/time';
import type { Feature } from '../core/feature';
import { settleOpenCalls } from './calls/calls';
import { callHistoryRoutes } from './calls/history';
import { signalRoutes } from './calls/signals';
import { settleVoiceRooms, voiceRoomRoutes } from './calls/voice-rooms';
import { contactRoutes } from './messages/contacts';
import { conversationRoutes } from './messages/conversations';
import { outlivedDeals } from './messages/departed';
import { messageRoutes } from './messages/messages';
import { deleteUnsentFiles, destroyUnconfirmedFiles, viewOnceRoutes } from './messages/view-once';
import { groupListRoutes, recountWeekMessages } from './rooms/lists';
import { meetupRoutes, warnExpected } from './rooms/meetups';
import { groupMemberRoutes } from './rooms/members';
import { groupMessageRoutes } from './rooms/messages';
import { groupPageRoutes } from './rooms/page';
import { dropAbsentPeople } from './rooms/presence';
import { groupReportRoutes } from './rooms/reports';

export const conversationsFeature: Feature = {
  routes: [
    ...[conversationRoutes, contactRoutes, messageRoutes, viewOnceRoutes],
    ...[groupListRoutes, groupPageRoutes, groupMemberRoutes, groupMessageRoutes, groupReportRoutes, meetupRoutes],
    ...[signalRoutes, callHistoryRoutes, voiceRoomRoutes],
  ],
  jobs: [
    { everyMs: HOUR_MS, run: deleteUnsentFiles },
    { everyMs: HOUR_MS, expired: outlivedDeals },
    { everyMs: HOUR_MS, run: recountWeekMessages },
    { everyMs: MINUTE_MS, run: destroyUnconfirmedFiles },
    { everyMs: MINUTE_MS, run: dropAbsentPeople },
    { everyMs: MINUTE_MS, run: warnExpected },
    { everyMs: 1000, run: settleOpenCalls },
    { everyMs: 1000, run: settleVoiceRooms },
  ],
  demo: () => import('./demo'),
};
