import { get, post } from '../../shell/request';

/** The studio's requests: a GET, or a POST where there is a body. A refusal throws the server's text, with its status. */
export const api = <T = unknown>(caminho: string, corpo?: object, options: Parameters<typeof post>[2] = {}) =>
  corpo ? post<T>(caminho, corpo, options) : get<T>(caminho, options);
