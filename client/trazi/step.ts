import { postSurely } from '../shell/net/reachable';
import { rememberPlace } from '../shell/place';
import { failureText, isUnauthorized, wasAnswered } from '../shell/request';

interface Step {
  /** What came of it, for whoever has gone on to another view meanwhile. Without it a toast says so in any view. */
  done?: string;
  /** Draws what it changes as the server has it now. */
  refresh(): Promise<unknown> | undefined;
  /** Whether what is drawn then shows that the step was taken. */
  isTaken(): boolean;
}

/**
 * Sends a step of a ride or an order, whoever takes it: driver, courier, store or customer. Without a line that takes half a minute,
 * and they may be elsewhere by then: they are told there, and it resolves with nothing after a failure. Where only the answer was
 * lost and the screen shows what it did, there is no failure, but nothing in the reply.
 */
export async function takeStep<Reply>(path: string, body: object, { done, refresh, isTaken }: Step): Promise<Partial<Reply> | undefined> {
  const place = rememberPlace();
  try {
    const reply = await postSurely<Reply>(path, body);
    if (done) place.tellElsewhere(done);
    return reply ?? {};
  } catch (error) {
    const isInDoubt = !wasAnswered(error);
    if (isInDoubt) await refresh();
    if (isInDoubt && isTaken()) return {};
    // Elsewhere nothing shows which step it was.
    const text = isInDoubt && done ? `A conexão caiu, e não sabemos se isto deu certo: “${done}”` : failureText(error);
    if (!isUnauthorized(error) && place.tellElsewhere(text)) return undefined;
    throw error;
  }
}
