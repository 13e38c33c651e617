import { must } from '../../shell/dom/query';
import type { User } from '../../shell/records';
import { onSubmit, setNotice, valuesOf } from '../frame/forms';
import { api } from '../frame/request';
import { toast } from '../frame/sheets';
import { onLoad } from '../frame/tabs';

const form = must<HTMLFormElement>('#acesso-form');
const notice = must('#acesso-aviso');
const field = (name: string) => form.elements.namedItem(name) as HTMLInputElement;

async function carregarAcesso() {
  const { user } = await api<{ user: User | null }>('/api/session');
  if (!user) return;
  field('usuario').value = user.username ?? '';
  field('email').value = user.email ?? '';
}

onSubmit(
  form,
  async () => {
    await api('/api/admin/acesso', { method: 'POST', body: valuesOf(form) });
    field('senhaAtual').value = field('novaSenha').value = '';
    setNotice(notice, 'Acesso atualizado.');
    toast('Acesso do painel atualizado.');
  },
  { fallback: 'Não foi possível salvar o acesso.', notice },
);

onLoad('acesso', carregarAcesso);
