import { element, html } from '../shell/html';
import { state } from '../shell/state';
import { avatar, profileUrl } from '../shell/ui/avatar';
import { followButton } from './follow';

interface ListedPerson {
  sub: string;
  name: string;
  picture: string | null;
  viewerFollows?: boolean;
}

/** Somebody in a list of people, with a button to follow them. */
export const personRow = (person: ListedPerson) => html`
  <div class="row">
    ${avatar(person.name, person.picture)}
    <a class="grow" href="${profileUrl(person.sub)}"><span class="name cut"><bdi>${person.name}</bdi></span></a>
    ${person.sub !== state.user?.sub && followButton(person)}
  </div>`;

/** The same as an element. */
export const renderPersonRow = (person: ListedPerson) => element(personRow(person));
