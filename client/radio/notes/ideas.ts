import { $, must } from '../../shell/dom/query';

/** An idea of what to say, for each theme of the day. */
const RECADOS_RADIO = new Map([
  ['bom-dia', '“Bom dia, cidade! Quem acordou cedo aí? Diz seu nome e o bairro.”'],
  ['boa-noite', '“Boa noite, pessoal. Fechando o dia por aqui — quem ainda está no ar?”'],
  ['aniversario', '“Hoje é aniversário do(a) ___. Passa lá no canal e deixa um abraço pra ele(a).”'],
  ['data', '“Hoje é Dia de ___. Se você participa, conta aqui como está sendo.”'],
  ['recado', '“Ó gente, um recado rápido: ___ . Quem puder ajudar, responde nesse canal.”'],
  ['piada', '“O que é, o que é: ___ ? Quem acertar ganha um alô no próximo recado.”'],
]);

/** A tap on a theme of the day: shows its idea, and chooses the category that fits. */
export function chooseIdea(chip: HTMLElement) {
  const key = chip.dataset.recado ?? '';
  for (const other of chip.parentElement?.querySelectorAll('[data-recado]') ?? []) other.ariaPressed = String(other === chip);
  must('#ra-recado-dica').textContent = RECADOS_RADIO.get(key) ?? '';
  const category = $(`#rna-categorias [data-cat="${key === 'piada' ? 'humor' : key}"]`);
  if (category?.ariaPressed !== 'true') category?.click();
}
