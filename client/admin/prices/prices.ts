import { fmtReais } from '../../../common/money';
import { must } from '../../shell/dom/query';
import { reais } from '../frame/format';
import { onSubmit, setNotice, showStored } from '../frame/forms';
import { api, postState } from '../frame/request';
import { toast } from '../frame/sheets';
import { onLoad, refreshSummary } from '../frame/tabs';
import { carregarPrecosTrazi } from './fares';
import { requireAmount, requireNumber } from './fields';
import type { PrecosPlataforma } from './records';
import './prices.css';

const form = must<HTMLFormElement>('#precos-form');
const notice = must('#precos-aviso');

const isMoney = (name: string) => name.endsWith('_cents');

async function showPrices() {
  const { precos } = await api<{ precos: PrecosPlataforma }>('/api/admin/precos');
  showStored(form, Object.fromEntries(Object.entries(precos).map(([name, value]) => [name, isMoney(name) ? reais(value) : value])));
  const { selo_mensal_cents: month = 0, selo_anual_cents: year = 0 } = precos;
  must('#trazi-precos-selo').textContent = ` (${fmtReais(month)}/mês ou ${fmtReais(year)}/ano)`;
}

export async function carregarPrecos() {
  await showPrices();
  form.reset();
  setNotice(notice, '');
}

onSubmit(
  form,
  async () => {
    await showPrices();
    const body: PrecosPlataforma = {};
    for (const field of form.querySelectorAll('input')) {
      const read = isMoney(field.name) ? requireAmount : requireNumber;
      body[field.name] = Math.round(read(field, field.labels?.[0]?.textContent || field.name));
    }
    await postState('/api/admin/precos', body);
    toast('Preços salvos. Já valem no site.');
    await refreshSummary();
    await carregarPrecos();
    setNotice(notice, 'Atualizado agora.');
  },
  { fallback: 'Não foi possível salvar os preços.', notice },
);

// One after the other: the fares stand below, and name the badge's price.
onLoad('precos', carregarPrecos, carregarPrecosTrazi);
