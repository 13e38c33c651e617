import { del, failureText, get, post, RequestFailure } from '../../shell/request';

interface Options {
  method?: 'POST' | 'DELETE';
  body?: object;
  signal?: AbortSignal;
  /** As in shell/request. */
  key?: string;
}

/** The panel's only way to the server. Without a staff sign-in the page goes back to the door. */
export async function api<T = unknown>(path: string, { method, body = {}, signal, key }: Options = {}): Promise<T> {
  try {
    if (method === 'POST') return await post<T>(path, body, { key });
    if (method === 'DELETE') return await del<T>(path, { body, key });
    return await get<T>(path, { signal });
  } catch (error) {
    if (!(error instanceof RequestFailure)) throw error;
    if (error.status === 401) {
      location.replace('/admin');
      throw new RequestFailure('sessão expirada', null, 401);
    }
    throw error.status === 403 ? new RequestFailure('sem permissão', null, 403) : error;
  }
}

/**
 * Posts what shall hold from now on, such as a role or a price. Each call counts, because something else may have held since the
 * same was last sent: a repetition of a call whose answer was lost would change nothing.
 */
export const postState = <T = unknown>(path: string, body?: object) => api<T>(path, { method: 'POST', body, key: crypto.randomUUID() });

/** What people read about a failure: the server's words, or that there is no connection; else `fallback`. */
export const errorText = (error: unknown, fallback = 'Não foi possível concluir.') => failureText(error) || fallback;

/** The name of the form field that a refusal is about. */
export const fieldAtFault = (error: unknown) => (error instanceof RequestFailure ? String(error.data?.campo ?? '') : '');
