import { Hono } from 'hono';
import type { Convite } from '../../../client/conversations/records';
import { type Account, accounts, requireUser } from '../../accounts/accounts';
import { isBlockedPair } from '../../accounts/people';
import { fields, Refusal, text } from '../../core/fields';
import { notify } from '../../notices/notices';
import { applicants, type Group, groupMessages, groupOr404, groups, isMember, isOwner, mayModerate, talkOf } from './groups';

const about = ({ id, name }: Group) => ({ entity: 'group', entity_id: id, text: name }) as const;

const applicationOf = (group: Group, sub: string) => applicants.find((one) => one.group_id === group.id && one.sub === sub);

/** Makes somebody a member; those who run the group hear of it, except the one who let them in. */
function admit(group: Group, newcomer: Account, by?: Account) {
  const application = applicationOf(group, newcomer.id);
  if (application) applicants.remove(application.id);
  if (isMember(group, newcomer)) return;
  groups.change(group, { members: [...group.members, newcomer.id] });
  for (const sub of new Set([group.owner_sub, ...(group.admins ?? [])]))
    if (sub !== by?.id) notify(sub, 'group_join', newcomer, about(group));
}

/** Takes somebody out. The group goes on with whoever helped its owner, else with the oldest member; the last one closes it. */
function takeOut(group: Group, sub: string) {
  const members = group.members.filter((one) => one !== sub);
  const admins = group.admins?.filter((one) => one !== sub) ?? [];
  const heir = group.owner_sub === sub ? (admins[0] ?? members[0]) : group.owner_sub;
  if (heir) return groups.change(group, { members, admins: admins.filter((one) => one !== heir), owner_sub: heir });
  for (const { id } of talkOf(group.id)) groupMessages.remove(id);
  for (const { id } of applicants.filter(({ group_id }) => group_id === group.id)) applicants.remove(id);
  groups.remove(group.id);
}

function groupRunBy(me: Account, id: string) {
  const group = groupOr404(id);
  if (!mayModerate(group, me)) throw new Refusal(403, 'Só quem administra o grupo pode fazer isso.');
  return group;
}

/** The invitation that somebody got. */
function invitationOf(me: Account, id: string) {
  const invitation = applicants.get(Number(id));
  const group = groups.get(invitation?.group_id ?? 0);
  if (!group || invitation?.sub !== me.id || !invitation.invited_by) throw new Refusal(404, 'Este convite não vale mais.');
  return { invitation, group };
}

export const groupMemberRoutes = new Hono()
  .get('/api/groups/invites', (c) => {
    const me = requireUser(c);
    const mine = applicants.filter(({ sub, invited_by }) => sub === me.id && !!invited_by && !isBlockedPair(sub, invited_by));
    return c.json({
      convites: mine.map(
        ({ id, group_id, invited_by }): Convite => ({
          id,
          group_name: groups.get(group_id)?.name ?? '',
          invited_by_name: accounts.get(invited_by ?? '')?.name ?? '',
        }),
      ),
    });
  })

  .post('/api/groups/invites/:id/aceitar', (c) => {
    const me = requireUser(c);
    const { group } = invitationOf(me, c.req.param('id'));
    admit(group, me);
    return c.json({ ok: true, group_id: group.id });
  })

  .post('/api/groups/invites/:id/recusar', (c) => {
    applicants.remove(invitationOf(requireUser(c), c.req.param('id')).invitation.id);
    return c.json({ ok: true });
  })

  /** Whoever was invited comes in; others ask to. */
  .post('/api/groups/:id/join', (c) => {
    const me = requireUser(c);
    const group = groupOr404(c.req.param('id'));
    const application = applicationOf(group, me.id);
    const pendente = group.tipo === 'privada' && !isMember(group, me) && !application?.invited_by;
    if (!pendente) admit(group, me);
    else if (!application) {
      applicants.add({ group_id: group.id, sub: me.id, invited_by: null });
      for (const sub of [group.owner_sub, ...(group.admins ?? [])]) notify(sub, 'group_request', me, about(group));
    }
    return c.json({ ok: true, pendente });
  })

  .post('/api/groups/:id/convidar', async (c) => {
    const me = requireUser(c);
    const { ident } = await fields(c, { ident: text(120, 'O usuário') });
    const group = groupRunBy(me, c.req.param('id'));
    const handle = ident.replace(/^@/, '').toLowerCase();
    const guest = accounts.find(({ username, blocked }) => !blocked && !!handle && username.toLowerCase() === handle);
    if (!guest || isBlockedPair(me.id, guest.id))
      throw new Refusal(404, 'Não achamos ninguém com esse @usuário. Confira como está no perfil.');
    if (isMember(group, guest)) throw new Refusal(409, `${guest.name} já está no grupo.`);
    const application = applicationOf(group, guest.id);
    if (application && !application.invited_by)
      admit(group, guest, me); // had asked already
    else if (!application) applicants.add({ group_id: group.id, sub: guest.id, invited_by: me.id });
    if (!application?.invited_by) notify(guest.id, application ? 'group_welcome' : 'group_invite', me, about(group));
    return c.json({ ok: true, convidado: guest.name });
  })

  .post('/api/groups/:id/pedidos/:sub/:acao{aprovar|recusar}', (c) => {
    const me = requireUser(c);
    const group = groupRunBy(me, c.req.param('id'));
    const request = applicationOf(group, c.req.param('sub'));
    const account = accounts.get(request?.sub ?? '');
    if (!request || request.invited_by || !account) throw new Refusal(404, 'Este pedido já foi respondido.');
    if (c.req.param('acao') === 'recusar') applicants.remove(request.id);
    else {
      admit(group, account, me);
      notify(account.id, 'group_welcome', me, about(group));
    }
    return c.json({ ok: true });
  })

  /** Leaves a group, or puts somebody out. */
  .delete('/api/groups/:id/membros/:sub', (c) => {
    const me = requireUser(c);
    const sub = c.req.param('sub');
    const group = sub === me.id ? groupOr404(c.req.param('id')) : groupRunBy(me, c.req.param('id'));
    if (sub !== me.id && isOwner(group, accounts.get(sub))) throw new Refusal(403, 'Quem criou o grupo não pode ser removido.');
    if (!group.members.includes(sub)) throw new Refusal(404, 'Essa pessoa não está mais no grupo.');
    takeOut(group, sub);
    return c.json({ ok: true });
  });
