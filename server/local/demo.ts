import { fillEvents } from './events/demo';
import { fillProfessionals } from './professionals/demo';
import { fillRequests } from './requests/demo';
import { fillTickets } from './tickets/demo';

export async function fillDemo() {
  await fillProfessionals();
  fillRequests();
  fillEvents();
  fillTickets();
}
