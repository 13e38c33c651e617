import { Resolver } from 'node:dns/promises';
import type { LookupFunction } from 'node:net';
import { useAgent } from 'request-filtering-agent';

const resolver = new Resolver({ timeout: 2000, tries: 2 });

/** The system's own look-up waits on the threads that read files and check passwords: some names without an answer would stop both. */
const lookup: LookupFunction = async (name, { all }, found) => {
  const [v4, v6] = await Promise.all([resolver.resolve4(name).catch(() => []), resolver.resolve6(name).catch(() => [])]);
  const addresses = [...v4.map((address) => ({ address, family: 4 })), ...v6.map((address) => ({ address, family: 6 }))];
  const [first] = addresses;
  if (!first) found(new Error(`${name} não tem endereço.`), '');
  else if (all) found(null, addresses);
  else found(null, first.address, first.family);
};

/**
 * What a request to an address that somebody else gave us is sent with: it reaches nothing in this machine's own network,
 * neither by number nor by name. `allowLocal` lets a test stand for the world on this machine.
 */
export const onlyPublic = ({ href }: URL, allowLocal: boolean) =>
  allowLocal ? { agent: useAgent(href, { allowIPAddressList: ['127.0.0.1', '::1'] }) } : { agent: useAgent(href, {}), lookup };
