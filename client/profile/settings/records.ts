import type { Person } from '../../feed/records';

/** How much of today's limits is used up. */
export interface LimitesDiarios {
  acoes: { rotulo: string; usado: number; limite: number }[];
  /** Whether the paid badge raises them. */
  selo: boolean;
}

/** Somebody whom the member has blocked or muted. */
export type ListedPerson = Pick<Person, 'sub' | 'name' | 'picture' | 'username'>;
