import { closeOnOutsideTap } from '../shell/dom/dialogs';
import { fitFieldHeights } from '../shell/dom/field-height';
import { must } from '../shell/dom/query';
import { enableSheetDrag } from '../shell/dom/sheet-drag';
import { statusOf } from '../shell/request';
import { withBusyButton } from '../shell/ui/busy-button';
import { retryBlock } from '../shell/ui/retry';
import { ACESSO } from './frame/access';
import { api } from './frame/request';
import { toast } from './frame/sheets';
import { aplicarAcesso, atualizarTudo } from './frame/tabs';
import type { AcessoStaff } from './records';
import './panel.css';
import './audience/audience';
import './audience/metrics';
import './content/ads';
import './content/brands';
import './content/market';
import './content/moments';
import './desk/dispatch';
import './desk/operation';
import './desk/registrations';
import './inbox/contacts';
import './inbox/files';
import './inbox/inbox';
import './overview/overview';
import './plans/plans';
import './prices/fares';
import './prices/payments';
import './prices/prices';
import './radar/radar';
import './reports/moderation';
import './reports/reports';
import './staff/own-access';
import './staff/staff';
import './users/record';
import './users/users';

const refresh = must<HTMLButtonElement>('#btn-refresh');
refresh.addEventListener('click', () =>
  withBusyButton(refresh, async () => {
    if (await atualizarTudo()) toast('Dados atualizados.');
  }),
);

const details = must<HTMLButtonElement>('#cards-mais');
details.addEventListener('click', () => (details.ariaExpanded = String(details.ariaExpanded !== 'true')));

async function boot() {
  try {
    Object.assign(ACESSO, await api<AcessoStaff>('/api/admin/eu'));
  } catch (error) {
    const status = statusOf(error);
    must('#gate').hidden = status !== 403;
    if (status !== 401 && status !== 403) must('main').replaceChildren(retryBlock('Falha ao carregar o painel.', () => location.reload()));
    return;
  }
  aplicarAcesso();
  must('#app').hidden = false;
  await atualizarTudo().catch(() => {}); // the panel says so itself
}

enableSheetDrag();
closeOnOutsideTap();
fitFieldHeights();
void boot();
