import { must } from '../../shell/dom/query';
import type { User } from '../../shell/records';
import { onSubmit, sendChanges } from '../../shell/ui/submit';
import { setNotice, showFailure, showStored, valuesOf } from '../frame/forms';
import { api } from '../frame/request';
import { toast } from '../frame/sheets';
import { onLoad } from '../frame/tabs';

const form = must<HTMLFormElement>('#acesso-form');
const notice = must('#acesso-aviso');

async function carregarAcesso() {
  const { user } = await api<{ user: User | null }>('/api/session');
  if (!user) return;
  showStored(form, { usuario: user.username ?? '', email: user.email ?? '' });
}

async function saveAccess() {
  await sendChanges(form, valuesOf, (body) => api('/api/admin/acesso', { method: 'POST', body }));
  form.reset(); // takes the passwords away
  setNotice(notice, 'Acesso atualizado.');
  toast('Acesso do painel atualizado.');
}

onSubmit(form, saveAccess, showFailure('Não foi possível salvar o acesso.', notice));

onLoad('acesso', carregarAcesso);
