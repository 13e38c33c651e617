import { doorRoutes } from './door';
import { eventTicketRoutes } from './event';
import { holderRoutes } from './holder';
import { issueRoutes } from './issue';
import { numberRoutes } from './numbers';
import { redeemRoutes } from './redeem';

export const ticketRoutes = [holderRoutes, issueRoutes, numberRoutes, doorRoutes, redeemRoutes, eventTicketRoutes];
