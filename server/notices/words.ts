import { formatBrazilianDate, formatBrazilianDay, formatBrazilianTime } from '../../common/dates';
import type { Point } from '../../common/geo';
import { fmtPrice } from '../../common/money';
import type { Account } from '../accounts/schema';
import { neighbourhoodAt } from '../map/streets';

declare const ownWords: unique symbol;

/**
 * What this system says itself. Only this file makes it, and nothing that somebody has typed fits in: whatever the network says in
 * its own name has this type, or anybody could speak as the network.
 */
export type Words = string & { readonly [ownWords]: true };

/** `` words`O pedido ${codeWords(code)} foi cancelado` `` */
export const words = (phrase: TemplateStringsArray, ...values: (number | Words)[]) =>
  phrase.reduce((text, part, i) => `${text}${values[i - 1]}${part}`) as Words;

/** The code of an order, a ride or a ticket; empty for anything else. */
export const codeWords = (code: string) => (/^[A-Z\d]{2,12}$/.test(code) ? code : '') as Words;

/** "R$ 18,40", or "Grátis" */
export const priceWords = (cents: number) => fmtPrice(cents) as Words;

/** "5,2 km" */
export const kmWords = (km: number) => `${km.toFixed(1).replace('.', ',')} km` as Words;

/** The part of town as the map calls it, whatever somebody has typed for the place. */
export const areaWords = (place: Point) => neighbourhoodAt(place) as Words;

/** "18/07" */
export const dayWords = (time: number) => formatBrazilianDay(time) as Words;

/** "18/07/2026" */
export const dateWords = (time: number) => formatBrazilianDate(time) as Words;

/** "18/07, 19:05" */
export const timeWords = (time: number) => formatBrazilianTime(time) as Words;

/** Where an account's messages go. Only for its owner, who has typed it. */
export const contactWords = ({ email, phone }: Pick<Account, 'email' | 'phone'>) => (email || phone) as Words;
