import type { diceOf } from '#core/offline/testing/dice';
import type { Held, ServerName, SignedIn } from '#servers/kit/testWorld';

/** Something that somebody wrote, and what the application told them of it. */
export interface Deed {
  /** Stands in the request, and so in the record that it makes: no other has it. */
  mark: string;
  what: string;
  by: string;
  facts: Record<string, unknown>;
  /**
   * "waits" until it was sent; "refused" at once or later, which its author was told; "unclear": an error that leaves
   * open whether it arrived.
   */
  told: 'done' | 'waits' | 'refused' | 'unclear';
  error?: string;
}

/** Whoever acts: with chance of their own, and a memory for what they were told. */
export interface Person {
  user: SignedIn;
  /** Somebody else who is at work. */
  colleague: (name: string) => SignedIn['user'];
  dice: ReturnType<typeof diceOf>;
  /** One of the list, or nobody. */
  pick: <Row>(rows: readonly Row[]) => Row | undefined;
  /** Between looking and pressing others go on working, and what was read grows old. */
  think: () => Promise<void>;
  /**
   * Writes something and remembers it. The mark belongs into a field that the record keeps. After an unclear error
   * people often press again.
   */
  press: <Answer>(
    what: string,
    write: (mark: string) => Promise<Answer>,
    facts?: Record<string, unknown>,
  ) => Promise<Answer | undefined>;
}

export interface Act {
  /** User name of whom does it. */
  by: string;
  /** How often it comes beside the others of the same person; 1 when left out. */
  often?: number;
  act: (person: Person) => Promise<unknown>;
}

/** When the day is over, everything was sent and nobody works any more. */
export interface Evening {
  /** What the server really holds. */
  records: <Row = Held>(table: string, server?: ServerName) => Promise<Row[]>;
  deeds: (what: string) => Deed[];
  /** What is wrong where each deed should have left its mark once: if it was done; never if it was refused. */
  once: (deeds: readonly Deed[], marks: readonly unknown[]) => string[];
}

export interface HospitalPlace {
  facilityId: string;
  people: Readonly<Record<string, SignedIn>>;
}

/**
 * What an area adds to the simulated day. A file in `parts` is found by being there. It is loaded anew on each device,
 * so it imports the application's services as any screen does.
 */
export interface DayPart {
  /** What there is in the morning, by table of the health-record server, or of "surveillance:events". */
  morning?: (place: HospitalPlace) => Record<string, readonly object[]>;
  acts?: Readonly<Record<string, Act>>;
  /** Each gives a sentence for whatever breaks it. `on` names the person on whose device it is asked. */
  promises?: Readonly<Record<string, { on?: string; broken: (evening: Evening) => Promise<string[]> }>>;
}
