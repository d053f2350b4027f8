import type { Fields } from '#core/kit/answers';
import type { BirthByOperation } from '../birthDesks';
import type { BirthForm } from './birthForm';

/** What is kept of a registration whose author's session ended. */
export interface BegunBirth {
  mother: Fields;
  operation?: BirthByOperation;
  /** The ones before it are registered. */
  order: number;
  form: Partial<BirthForm>;
}

/** With this the names under which they are kept begin. */
export const BEGUN_BIRTH = 'birth registration';
export const placeOfBegun = (motherId: string): string => `${BEGUN_BIRTH} ${motherId}`;
