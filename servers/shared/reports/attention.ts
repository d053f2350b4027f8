/*
 * Gathers what needs somebody's action now into one sorted list. needsAttention asks each source
 * in turn, such as the laboratory, the rosters, referrals and invoices, and mostly folds what it
 * finds into one item with a count and the oldest moment; understaffed shifts give an item per
 * group. Sources with nothing to tell leave false in the list, which is dropped at the end before
 * sorting by severity and age.
 */
import { formatOpsDateShort } from '#core/display/facilityTime';
import type { Call } from '../../kit/routes';
import type { Fields } from '../../kit/table';
import { todayOf } from '../../kit/wallClock';
import { invoicesOf, isLate } from '../billing/invoices';
import { unregisteredDeaths } from '../deaths';
import { openCriticals } from '../laboratoryCriticals';
import { casesOf, deadlinesOf } from '../referrals/cases';
import { livePlaces, unitName } from '../roster/book';
import { groupsOf } from './days';
import { retainedPacks } from './maternity';
import { dischargeQueue } from './people';
import { isWaiting, visitsIn } from './visits';

interface AttentionItem {
  /**
   * Fixed for each kind of item; a shift's also holds the key of its group, as there can be
   * several.
   */
  id: string;
  title: string;
  severity: 'critical' | 'high' | 'normal';
  /** The page on which something can be done about it. */
  sourceModule?: string;
  /** What that page is opened with. */
  options?: Fields;
  category: string;
  /** The part of the reports that names who it is, where no other page does. */
  reportTab?: string;
  since?: string;
}

const HOUR = 3_600_000;
const RANK = { critical: 0, high: 1, normal: 2 };
/**
 * In minutes; multiplied by 60,000 below for comparison with milliseconds.
 */
const LONG_WAIT = 60;

/** What has no beginning stands behind what has. */
const timeOf = ({ since }: AttentionItem) => Date.parse(since ?? '') || Number.MAX_SAFE_INTEGER;
/**
 * Sorts as text, which gives the order of time only while all moments are written in the same ISO
 * form. Missing ones are left out, and with none left the result is undefined.
 */
const oldest = (moments: readonly unknown[]): string | undefined =>
  moments.filter(Boolean).map(String).sort()[0];
const some = (count: number, one: string, many: string) => (count === 1 ? `1 ${one}` : `${count} ${many}`);

/** The shifts of now and of the next day that have too few people. */
function emptyShifts(call: Call): AttentionItem[] {
  // Both bounds are ISO texts and are compared with the shifts as texts, so the shifts need the
  // same UTC form.
  const now = new Date().toISOString();
  const tomorrow = new Date(Date.now() + 24 * HOUR).toISOString();
  // A shift that has begun but not ended counts too; one that starts later than 24 hours from now
  // does not.
  const open = livePlaces(call, () => true).filter(
    each => !each.assignedNurseId && each.shiftEnd > now && each.shiftStart <= tomorrow,
  );
  // Open places of one unit, day, shift and role become one item: two of them give a single title
  // that ends in "short of 2" and the role.
  const keyOf = ({ unitId, shiftDate, shiftDefinitionId, roleRequired }: (typeof open)[0]) =>
    `${unitId} ${shiftDate} ${shiftDefinitionId} ${roleRequired}`;
  return [...groupsOf(open, keyOf)].map(([id, places]) => {
    // A group has at least one place, and its first stands for all in the title and in what the
    // page is opened with.
    const [place] = places as [(typeof places)[0]];
    const people = some(
      places.length,
      place.roleRequired.toLowerCase(),
      `${place.roleRequired.toLowerCase()}s`,
    );
    return {
      id: `shift ${id}`,
      title: `${place.shiftDefinition.label} shift ${place.shiftStart <= now ? 'now' : `of ${formatOpsDateShort(place.shiftDate)}`} in ${unitName(call, place)} short of ${people}`,
      severity: 'high',
      sourceModule: 'rosterBoard',
      options: {
        unitId: place.unitId,
        unitType: place.unitType,
        periodId: place.rosterPeriodId,
        slotId: place._id,
      },
      category: 'Staff',
      since: place.updatedAt,
    };
  });
}

/** What somebody has to do something about now, the gravest and then the oldest first. */
export function needsAttention(call: Call): AttentionItem[] {
  const found: (AttentionItem | false)[] = [];
  const packs = retainedPacks(call);
  found.push(
    packs.length > 0 && {
      id: 'retained packs',
      title:
        packs.length === 1
          ? 'Retained vaginal pack not recorded as removed'
          : `${packs.length} retained vaginal packs not recorded as removed`,
      severity: 'critical',
      category: 'Maternity',
      reportTab: 'maternity',
      since: oldest(packs.map(({ firstObservedAt }) => firstObservedAt)),
    },
  );
  const criticals = openCriticals(call);
  found.push(
    criticals.length > 0 && {
      id: 'critical results',
      title: some(
        criticals.length,
        'critical result that nobody has answered',
        'critical results that nobody has answered',
      ),
      severity: 'critical',
      sourceModule: 'beds',
      category: 'Laboratory',
      reportTab: 'clinical',
      since: oldest(criticals.map(({ resultedAt }) => resultedAt)),
    },
  );
  // The range given here says yes to every day, so that a wait that began before midnight is not
  // left out by it. Exactly 60 minutes is not yet over the limit.
  const waiting = visitsIn(call, { isIn: () => true } as never, 'ED').filter(
    visit => isWaiting(visit) && Date.now() - Date.parse(visit.startedAt) > LONG_WAIT * 60_000,
  );
  found.push(
    waiting.length > 0 && {
      id: 'emergency waits',
      title: `${some(waiting.length, 'person waits', 'people wait')} over an hour in emergency`,
      severity: 'high',
      sourceModule: 'emergency',
      category: 'Emergency',
      since: oldest(waiting.map(({ startedAt }) => startedAt)),
    },
  );
  found.push(...emptyShifts(call));
  const unregistered = unregisteredDeaths(call);
  found.push(
    unregistered.length > 0 && {
      id: 'unregistered deaths',
      title: some(unregistered.length, 'death is not registered', 'deaths are not registered'),
      severity: 'normal',
      sourceModule: 'deceased',
      category: 'Registry',
      since: oldest(unregistered.map(({ deceasedDate }) => deceasedDate)),
    },
  );
  // Counts what was sent to this facility, not what it sent to others, and leaves out the external
  // channel.
  const referrals = casesOf(call)
    .by('referredToFacility', call.facilityId)
    .filter(row => row.channel !== 'external' && deadlinesOf(row).overdue);
  found.push(
    referrals.length > 0 && {
      id: 'referrals',
      title: some(
        referrals.length,
        'referral is past its time to answer',
        'referrals are past their time to answer',
      ),
      severity: 'high',
      sourceModule: 'referrals',
      category: 'Referrals',
      since: oldest(referrals.map(row => deadlinesOf(row).slaDueAt)),
    },
  );
  // Carries no beginning, so it comes after the dated items of normal severity.
  const leaving = dischargeQueue(call);
  found.push(
    leaving.length > 0 && {
      id: 'discharges',
      title: some(leaving.length, 'patient can go home or is leaving', 'patients can go home or are leaving'),
      severity: 'normal',
      sourceModule: 'beds',
      category: 'Beds & Wards',
      reportTab: 'capacity',
    },
  );
  const today = todayOf(call);
  const late = invoicesOf(call)
    .by('facilityId', call.facilityId)
    .filter(invoice => !invoice.deletedAt && isLate(invoice, today));
  found.push(
    late.length > 0 && {
      id: 'late invoices',
      title: some(late.length, 'invoice is past its day', 'invoices are past their day'),
      severity: 'normal',
      sourceModule: 'billing',
      category: 'Billing',
      since: oldest(late.map(({ dueDate }) => dueDate)),
    },
  );
  // Severity decides first: a critical item of today precedes a high one of last week, and time
  // counts only between equals.
  return found
    .filter(item => item !== false)
    .sort((a, b) => RANK[a.severity] - RANK[b.severity] || timeOf(a) - timeOf(b));
}
