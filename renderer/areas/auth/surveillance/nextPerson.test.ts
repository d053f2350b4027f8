/*
 * Walks through 40 pseudo-random steps of sign-ins, sign-outs, changes of country and reads, with
 * the line up or down, as several people would on one computer. After sign-outs and reads it looks
 * for cached entries of anybody else in `localStorage`. The number of rows per person and country
 * is collected on the way and compared at the end, when each pair must have given one single
 * number.
 */
import { afterEach, beforeEach, expect, it } from 'vitest';
import { surveillanceApiClient as client } from '#areas/surveillance/services/surveillanceApiClient';
import { storeCountry } from '#areas/surveillance/services/surveillanceScope';
import { expectList } from '#core/kit/answers';
import { setSessionScope } from '#core/session/sessionStore';
import type { TestWorld } from '#servers/kit/testWorld';
import { startPage } from '#ui/testing/startWork';
import { endSurveillanceSession, surveillanceSignIn } from './surveillanceSignIn';

let world: TestWorld;
beforeEach(async () => {
  world = await startPage();
  setSessionScope('surveillance');
});
afterEach(() => endSurveillanceSession({ force: true, discardOfflineData: true }));

/** How many facilities each of them sees at home; that of a region and that of the other country only stay the same. */
const PEOPLE: Record<string, number | undefined> = {
  surveillance: 120,
  morobe: 6,
  momase: undefined,
  reporter: 1,
};

it.each([3, 29])(
  'on a shared computer everybody sees their own area, whatever went before (%i)',
  async seed => {
    let state = seed;
    // The same seed gives the same walk, so a failure can be repeated. Seed 3 becomes 3 × 48271 =
    // 144813, and 144813 % 4 = 1 picks `morobe` as the first person.
    const random = (below: number) => {
      state = (state * 48271) % 2147483647;
      return state % below;
    };
    const seen: Record<string, Set<number>> = {};
    let who = '';
    let country = 'PG';
    let id = '';
    const steps: string[] = [];
    for (let step = 0; step < 40; step++) {
      // With nobody signed in, the only possible step is a sign-in.
      const act = who ? random(6) : 0;
      if (act === 0) {
        // The former one may have left without signing out, with an answer still on its way.
        if (who) void client.getFacilityLookup({ limit: 5000 }).catch(() => {});
        who = Object.keys(PEOPLE)[random(4)]!;
        steps.push(who);
        const answer = await surveillanceSignIn.login({ emailOrUsername: who, password: 'Hospital1!' });
        id = 'user' in answer ? answer.user.id : '';
        country = 'PG';
      } else if (act === 1) {
        steps.push('out');
        await endSurveillanceSession({ force: true });
        who = '';
        const left = Object.keys(localStorage).filter(key => key.includes('_rc_'));
        expect(left, steps.join()).toEqual([]);
      } else if (act === 2 && who === 'surveillance') {
        country = country === 'PG' ? 'WS' : 'PG';
        steps.push(country);
        storeCountry(country);
      } else {
        // Act 3 reads while the server is down; 4 and 5 read normally, and so does 2 for those who
        // cannot change country.
        const isDown = act === 3;
        steps.push(isDown ? 'read without a line' : 'read');
        if (isDown) await world.fail({ mode: 'down' });
        const reading = client.getFacilityLookup({ limit: 5000 });
        const rows = await reading.then(answer => expectList(answer, 'facilities')).catch(() => undefined);
        if (isDown) await world.heal();
        const key = `${who} ${country}`;
        // Equal counts collapse in the set, so a second number betrays rows of somebody else. Rows
        // that arrive while the server is down count too.
        if (rows) seen[key] = (seen[key] ?? new Set()).add(rows.length);
        else expect(isDown, steps.join()).toBe(true);
        const others = Object.keys(localStorage).filter(each => each.includes('_rc_') && !each.includes(id));
        expect(others, steps.join()).toEqual([]);
      }
    }
    for (const [key, counts] of Object.entries(seen)) {
      // Only counts for PG are known beforehand; elsewhere any number will do, as long as it was
      // the same each time.
      const expected = key.endsWith('PG') ? PEOPLE[key.split(' ')[0]!] : undefined;
      expect([...counts], `${key}: ${steps.join()}`).toEqual([expected ?? expect.any(Number)]);
    }
  },
);
