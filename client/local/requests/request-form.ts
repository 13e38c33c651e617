import { showSignInHint } from '../../shell/account/guest';
import { cityOf } from '../../shell/city';
import { keepFormDraft } from '../../shell/device/form-draft';
import { must } from '../../shell/dom/query';
import { post, showError } from '../../shell/request';
import { showSheet } from '../../shell/sheet';
import { state } from '../../shell/state';
import { avisoRapido } from '../../shell/toast';
import { formValues } from '../../shell/ui/form';
import { onSubmit } from '../../shell/ui/submit';
import { view } from '../professionals/view';

const TOAST_MS = 4000;

const sheet = must<HTMLDialogElement>('#pro-modal-solicitar', view);
const form = must<HTMLFormElement>('#form-solicitar', sheet);
const cityField = must<HTMLInputElement>('#solicitar-cidade', sheet);

function abrirSolicitar() {
  if (!state.user) return showSignInHint();
  cityField.value ||= cityOf(state.user.city)?.name ?? '';
  showSheet(sheet);
}

/** `published` shows the request, and the professionals of its category. */
export function initRequestForm(published: (category: string) => unknown) {
  const draft = keepFormDraft(form, 'pedido-de-servico');
  must('#btn-solicitar-servico', view).addEventListener('click', abrirSolicitar);
  const publish = async () => {
    if (!state.user) return showSignInHint();
    const request = formValues(form);
    await post('/api/servicos/solicitar', request, { key: draft.key });
    sheet.close();
    draft.drop();
    published(request.category ?? '');
    avisoRapido('Pedido publicado! Fale com um profissional 👇', TOAST_MS);
  };
  onSubmit(form, publish, (error) => showError(error, 'Não foi possível publicar seu pedido agora.', TOAST_MS));
}
