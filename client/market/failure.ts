import { failureBlock as shared } from '../shell/ui/retry';

/** Stands in place of something of the market that the server refused, or that could not be loaded. */
export const failureBlock = (error: unknown, retry: () => unknown, otherwise?: string) =>
  shared(error, retry, { href: '/feira', label: 'Voltar para a Feira' }, otherwise);
