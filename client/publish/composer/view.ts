import { MARCAS_SENSIVEIS } from '../../../common/sensitive';
import { add, element, html } from '../../shell/html';
import { icon } from '../../shell/ui/icon';
import { inComposer, textField } from '../field';
import { KINDS } from './kinds';
import './composer.css';

// These parts are hidden until the composer opens, so adding them does not move the feed.
textField.before(
  element(
    html`<header class="view-head"><button class="icon-btn" name="close" aria-label="Fechar">${icon('x')}</button><h2>Nova publicação</h2></header>`,
  ),
);
textField.after(
  element(html`
    <div class="extras">
      <input type="file" multiple accept="image/jpeg,image/png,image/webp,video/mp4,video/webm,video/quicktime" hidden>
      <div class="strip kinds" data-wheel role="group" aria-label="Tipo de publicação">
        ${Object.entries(KINDS).map(([kind, chip]) => html`<button class="chip" name="kind" value="${kind}" aria-pressed="${kind === 'post'}">${chip}</button>`)}
      </div>
      <p class="hint kind-hint" hidden></p>
      <div class="field neighborhood" hidden>
        <input maxlength="60" aria-label="Bairro onde procura o serviço" placeholder="📍 Bairro onde você procura o serviço (ex.: Boa Viagem, Casa Amarela, Graças…)">
      </div>
      <div class="field city" hidden><label for="composer-city-select">Publicar em:</label><select id="composer-city-select"></select></div>
      <div class="card poll-box" hidden>
        <div class="field"><input class="question" maxlength="120" aria-label="Pergunta da enquete" placeholder="Pergunta da enquete"></div>
        <div class="options"></div>
        <button class="btn quiet small" name="option">${icon('plus', 'small')}Adicionar opção</button>
      </div>
      <div class="attached" hidden></div>
      <div class="sensitive" role="group" aria-label="Conteúdo sensível?" hidden>
        <p class="name">Conteúdo sensível?</p>
        <div class="buttons">${Object.entries(MARCAS_SENSIVEIS).map(([mark, label]) => html`<button class="chip" name="sensitive" value="${mark}" aria-pressed="false">${label}</button>`)}</div>
        <p class="hint">Fica desfocado para quem não escolheu ver.</p>
      </div>
      <div class="sending" hidden>
        <p role="status"></p><b></b>
        <button class="btn quiet small" name="retry">Tentar de novo</button>
        <button class="icon-btn" name="drop">${icon('x', 'small')}</button>
        <progress max="100" aria-label="Envio"></progress>
      </div>
    </div>`),
);

add(inComposer('[name=media]'), html`${icon('clapperboard')}<span>Mídia</span>`);
add(
  inComposer('.tools'),
  html`
    <button class="icon-btn" name="where" aria-expanded="false">${icon('map-pin')}<span>Onde</span> <b class="cut"></b></button>
    <button class="icon-btn" name="emoji" aria-label="Emojis e bandeiras">😊</button>
    <button class="btn small" name="publish">Publicar</button>`,
);
