import { must } from '../../shell/dom/query';
import type { User } from '../../shell/records';
import { onSubmit, setNotice, showStored, valuesOf } from '../frame/forms';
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

onSubmit(
  form,
  async () => {
    const { usuario = '', email = '', ...passwords } = valuesOf(form);
    await api('/api/admin/acesso', { method: 'POST', body: { usuario, email, ...passwords } });
    showStored(form, { usuario, email });
    form.reset(); // takes the passwords away
    setNotice(notice, 'Acesso atualizado.');
    toast('Acesso do painel atualizado.');
  },
  { fallback: 'Não foi possível salvar o acesso.', notice },
);

onLoad('acesso', carregarAcesso);
