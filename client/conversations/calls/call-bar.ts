import { html, type Value } from '../../shell/html';
import { icon } from '../../shell/ui/icon';
import './call-bar.css';

/** A round button with its label below, as on the call screen and in the voice room. */
export interface CallButton {
  label: string;
  icon: string;
  look: 'accept' | 'hang-up' | 'leave' | 'quiet' | 'main';
  pressed?: boolean;
}

export const callButton = ({ label, icon: name, look, pressed }: CallButton, attributes: Value) =>
  html`<button class="${look}" ${attributes} ${pressed !== undefined && html`aria-pressed="${pressed}"`}><span class="disc">${icon(name)}</span>${label}</button>`;
