import { el } from '../view';
import { activeCard, type Move, putBack } from './deck';

/** How far a finger moves on a tap zone before it drags the card instead. */
const TAP_SLOP_PX = 10;

interface Drag {
  card: HTMLElement;
  pointerId: number;
  x: number;
  y: number;
  dx: number;
  dy: number;
  /** The card follows. Before that it may still be a tap. */
  moving: boolean;
}

const deck = el('vovovo-deck');
let drag: Drag | undefined;

/** What happens when the card is let go there. */
const moveFor = ({ dx, dy }: Drag): Move | undefined =>
  dy < -85 && Math.abs(dx) < 85 ? 'flechada' : dx > 80 ? 'curtida' : dx < -80 ? 'passar' : undefined;

/** Which word it shows while it is dragged: what would happen, and before that what is near. */
const hintFor = (drag: Drag): Move | undefined => moveFor(drag) ?? nearMove(drag);

const nearMove = ({ dx, dy }: Drag): Move | undefined =>
  dy < -70 && Math.abs(dx) < 70 ? 'flechada' : dx > 28 ? 'curtida' : dx < -28 ? 'passar' : undefined;

const BUTTONS: Record<Move, string> = { curtida: 'vovovo-btn-curtir', passar: 'vovovo-btn-passar', flechada: 'vovovo-btn-flechada' };

/** Swipes and keys do what the buttons do, and nothing where those are disabled: a second arrow would take back the first. */
const press = (button: string) => el<HTMLButtonElement>(button).click();

deck.addEventListener('pointerdown', ({ target, button, pointerId, isPrimary, clientX: x, clientY: y }) => {
  if (drag && pointerId !== drag.pointerId) return cancel(drag); // two fingers zoom
  const card = activeCard();
  const pressed = (target as Element).closest('button');
  if (drag || !card || button || !isPrimary || card.dataset.hint || (pressed && !pressed.matches('.zone'))) return;
  drag = { card, pointerId, x, y, dx: 0, dy: 0, moving: !pressed };
  if (!pressed) start(drag);
});

function start({ pointerId }: Drag) {
  deck.classList.add('dragging');
  deck.setPointerCapture(pointerId);
}

deck.addEventListener('pointermove', ({ pointerId, buttons, clientX, clientY }) => {
  if (drag?.pointerId !== pointerId) return;
  // A mouse was let go outside, or a button, a key or another deck has put somebody else on top.
  if (!buttons || drag.card !== activeCard()) return cancel(drag);
  drag.dx = clientX - drag.x;
  drag.dy = clientY - drag.y;
  if (!drag.moving) {
    if (Math.hypot(drag.dx, drag.dy) < TAP_SLOP_PX) return;
    drag.moving = true;
    start(drag);
  }
  const { card, dx, dy } = drag;
  card.style.transform = `translate3d(${dx}px, ${dy * 0.28}px, 0) rotate(${dx / 22}deg)`;
  const hint = hintFor(drag);
  if (hint !== card.dataset.hint) {
    if (hint) card.dataset.hint = hint;
    else delete card.dataset.hint;
  }
});

deck.addEventListener('pointerup', ({ pointerId }) => {
  if (drag?.pointerId !== pointerId) return;
  const { card, moving } = drag;
  const isCovered = !!document.querySelector(':modal'); // a call rings: nobody sees any more whom this is about
  const move = moving && !isCovered && card === activeCard() && moveFor(drag);
  if (!move) return cancel(drag);
  end();
  delete card.dataset.hint;
  press(BUTTONS[move]);
  if (!card.dataset.hint) putBack(card); // the card before it was still leaving, or the arrow is sent already
});

// Also when the system takes the finger for a gesture of its own.
for (const type of ['pointercancel', 'lostpointercapture'] as const)
  deck.addEventListener(type, ({ target, pointerId }) => {
    // A tap zone loses the finger to the deck when the drag starts.
    if (drag?.pointerId === pointerId && !(type === 'lostpointercapture' && target !== deck)) cancel(drag);
  });

function end() {
  drag = undefined;
  deck.classList.remove('dragging');
}

function cancel({ card }: Drag) {
  end();
  if (!card.matches('.leaving')) putBack(card);
}

const KEYS: Record<string, string> = {
  ArrowLeft: BUTTONS.passar,
  ArrowRight: BUTTONS.curtida,
  ArrowUp: BUTTONS.flechada,
  ArrowDown: 'vovovo-btn-voltar',
};

// The arrow keys work once the deck has the focus: elsewhere they scroll.
el('cd-panel-descobrir').addEventListener('keydown', (event) => {
  const button = KEYS[event.key];
  if (!button || event.altKey || event.ctrlKey || event.metaKey || event.repeat) return;
  event.preventDefault();
  press(button);
});
