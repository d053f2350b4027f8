/*
 * Derives maternity figures from birth records and from the forms of the labour ward. Birth
 * records are first gathered into deliveries, so that rates about mothers count each delivery once
 * while rates about babies count each baby. An answer that nobody gave stays undefined all the way
 * to the rate, which leaves it out instead of taking it for a no. Retained packs and overridden
 * contraindications are read from all entries of the facility, without a range of days.
 */
import type { Call } from '../../kit/routes';
import type { Row } from '../../kit/table';
import type { BirthEntry } from '../../sample/births';
import type { Patient } from '../../sample/patients';
import { observedIn } from '../formMoments';
import { patientNow } from '../patientNow';
import { groupsOf, mean, type ReportDays, share } from './days';

/**
 * Most fields may be missing, and a missing one means that it was not recorded, never that the
 * answer was no.
 */
interface LabourEntry extends Row {
  formCode: string;
  patientId: string;
  entryDate?: string;
  createdAt?: string;
  observedAt?: string;
  gestationWeeks?: number;
  bloodLoss?: number;
  vaginalPack?: string;
  antenatal?: Partial<Record<string, boolean | number>>;
  examination?: { veContraindications?: string[]; veAt?: string; veOverrideReason?: string };
  authorDesignation?: string;
}

const entriesOf = (call: Call, formCode: string) =>
  call
    .table<LabourEntry>('ehr:clinical-form-entries')
    .by('formCode', formCode)
    .filter(({ facilityId }) => facilityId === call.facilityId) as LabourEntry[];
/** Entries are compared with each other and with days: some hold the hospital's clock, others the world's. */
const momentOf = (call: Call, entry: LabourEntry): string => {
  // toISOString throws on an invalid date, so an entry without a usable time gets empty text. This
  // sorts before every real moment and lies in no range of days.
  const at = observedIn(call, entry);
  return Number.isNaN(at) ? '' : new Date(at).toISOString();
};

/** A rate over those of whom it is known. */
const rate = <Item>(items: readonly Item[], answer: (item: Item) => boolean | undefined) => {
  // Undefined vanishes here while false stays: yes, no and unknown give 1 of 2, thus 50. If
  // nothing is known, the rate is null.
  const known = items.flatMap(item => answer(item) ?? []);
  return share(known.filter(Boolean).length, known.length);
};
/**
 * The limit itself is not below: an Apgar score of 7 is not low, 6 is. Anything but a number is
 * unknown.
 */
const below = (value: unknown, limit: number) => (typeof value === 'number' ? value < limit : undefined);

export function deliveryIndicators(call: Call, { isIn }: ReportDays) {
  const babies = call
    .table<BirthEntry>('ehr:births')
    .by('facilityId', call.facilityId)
    .filter(each => isIn(each.dateOfBirth ?? each.dateOfDelivery));
  // Every other record type counts as a stillbirth in the rate below.
  const alive = babies.filter(({ recordType }) => recordType === 'birth');
  // A baby without a group forms a delivery of its own. Ten babies with one pair of twins among
  // them are nine deliveries.
  const deliveries = [...groupsOf(babies, each => each.multipleDeliveryGroupId ?? each._id).values()].map(
    gravestOf,
  );
  // Compares only the beginning, so that longer names of the same mode count too.
  const isMode = (mode: string) => (birth: BirthEntry) =>
    birth.deliveryMode ? String(birth.deliveryMode).startsWith(mode) : undefined;
  // Relies on gravestOf leaving a field undefined when no record of the delivery tells it.
  const told = (name: string, yes: (value: unknown) => boolean) => (birth: BirthEntry) =>
    birth[name] === undefined ? undefined : yes(birth[name]);
  const losses = deliveries.flatMap(({ bloodLossMl }) =>
    typeof bloodLossMl === 'number' ? [bloodLossMl] : [],
  );
  // Rates of weight and Apgar score are taken over babies born alive, those of mode, tear and
  // third stage over deliveries, and stillbirths over all babies. A loss of exactly 500 counts
  // towards pphRate. A record is unsigned only if it says so; a missing mark is not counted.
  return {
    deliveries: deliveries.length,
    indicators: {
      caesareanRate: rate(deliveries, isMode('caesarean')),
      pphRate: share(losses.filter(loss => loss >= 500).length, losses.length),
      stillbirthRate: share(babies.length - alive.length, babies.length),
      lowBirthWeightRate: rate(alive, ({ birthWeightGrams }) => below(birthWeightGrams, 2500)),
      severePerinealTearRate: rate(
        deliveries,
        told('perinealTear', tear => ['third', 'fourth'].includes(String(tear))),
      ),
      activeThirdStageRate: rate(
        deliveries,
        told('thirdStage', stage => stage === 'active'),
      ),
      lowApgar5Rate: rate(alive, ({ apgarScore5 }) => below(apgarScore5, 7)),
    },
    means: { bloodLossMl: mean(losses) },
    dataQuality: {
      babiesNotWeighed: alive.filter(({ birthWeightGrams }) => !birthWeightGrams).length,
      apgarNotRecorded: alive.filter(({ apgarScore5 }) => apgarScore5 === undefined).length,
      unsignedRecords: deliveries.filter(({ labourRecordSigned }) => labourRecordSigned === false).length,
    },
  };
}

/**
 * From mildest to gravest, as gravestOf sorts by the position. A word that is not listed gets -1
 * and ranks below all of these.
 */
const TEARS = ['none', 'first', 'second', 'third', 'fourth'];

/** One record of a delivery: of twins each has its own, and any of them may tell what befell the mother. */
function gravestOf(births: readonly BirthEntry[]): BirthEntry {
  // Gathers a field from all records of the delivery, dropping null and undefined but keeping 0
  // and false.
  const told = (name: string) => births.flatMap(birth => birth[name] ?? []);
  const losses = told('bloodLossMl').filter(loss => typeof loss === 'number');
  const modes = told('deliveryMode').map(String);
  const stages = told('thirdStage');
  const tears = told('perinealTear')
    .map(String)
    .sort((a, b) => TEARS.indexOf(b) - TEARS.indexOf(a));
  // The first record is spread first so that the combined fields replace its own. The records
  // describe the same mother, so losses are not added: 400 and 700 give 700. One caesarean, one
  // third stage that was not active or one unsigned record decides for the whole delivery. Groups
  // are never empty, so a first record exists.
  return {
    ...births[0]!,
    bloodLossMl: losses.length > 0 ? Math.max(...losses) : undefined,
    deliveryMode: modes.find(mode => mode.startsWith('caesarean')) ?? modes[0],
    perinealTear: tears[0],
    thirdStage: stages.find(stage => stage !== 'active') ?? stages[0],
    labourRecordSigned: told('labourRecordSigned').includes(false) ? false : births[0]!.labourRecordSigned,
  };
}

/**
 * From 37 weeks on a birth is at term; 36 counts as preterm.
 */
const TERM_WEEKS = 37;

export function antenatalIndicators(call: Call, { isIn }: ReportDays) {
  const admissions = entriesOf(call, 'LABOUR_WARD_ADMISSION').filter(each => isIn(momentOf(call, each)));
  // Only true and false are answers here; a number or a gap is unknown.
  const told = (name: string) => (entry: LabourEntry) => {
    const answer = entry.antenatal?.[name];
    return typeof answer === 'boolean' ? answer : undefined;
  };
  return {
    admissions: admissions.length,
    indicators: {
      bookedRate: rate(admissions, told('booked')),
      fourPlusAncVisitRate: rate(admissions, ({ antenatal }) => {
        // Unknown has to be passed on before the answer is reversed, since negating undefined
        // gives true and would count a mother without a recorded number among those with four
        // visits.
        const isFew = below(antenatal?.ancVisits, 4);
        return isFew === undefined ? undefined : !isFew;
      }),
      hivTestingRate: rate(admissions, told('hivTested')),
      vdrlTestingRate: rate(admissions, told('vdrlTested')),
      tetanusProtectionRate: rate(admissions, told('tetanusProtected')),
      anaemiaRate: rate(admissions, ({ antenatal }) => below(antenatal?.haemoglobin, 11)),
      pretermRate: rate(admissions, ({ gestationWeeks }) => below(gestationWeeks, TERM_WEEKS)),
      referredInRate: rate(admissions, told('referredIn')),
    },
  };
}

/** Living mothers in whom a pack is, as far as anybody has written down. */
export function retainedPacks(call: Call) {
  // Oldest first, which the search for the last removal and the first and last observation below
  // depend on.
  const observed = entriesOf(call, 'POST_DELIVERY_OBSERVATION').sort((a, b) =>
    momentOf(call, a).localeCompare(momentOf(call, b)),
  );
  return [...groupsOf(observed, ({ patientId }) => patientId)].flatMap(([motherPatientId, own]) => {
    // Starts after the last removal. Without one the index is -1 and the start 0, so all
    // observations count. For in situ, removed, in situ it is 2, and only the last remains.
    const since = own.findLastIndex(({ vaginalPack }) => vaginalPack === 'removed') + 1;
    const withPack = own.slice(since).filter(({ vaginalPack }) => vaginalPack === 'in_situ');
    const mother = call.table<Patient>('ehr:patients').get(motherPatientId);
    // A mother who is not found among the patients is still listed; only a recorded death takes
    // her off.
    if (withPack.length === 0 || mother?.isDeceased) return [];
    const { patientName, ward, bedNumber } = patientNow(call, motherPatientId);
    // Losses come only from observations that note the pack, and the highest is null if none of
    // them measured any.
    const losses = withPack.flatMap(({ bloodLoss }) => (typeof bloodLoss === 'number' ? [bloodLoss] : []));
    return {
      motherPatientId,
      motherName: patientName,
      ward,
      bedNumber,
      observationCount: withPack.length,
      firstObservedAt: momentOf(call, withPack[0]!),
      lastObservedAt: momentOf(call, withPack.at(-1)!),
      maxPvLossMl: losses.length > 0 ? Math.max(...losses) : null,
    };
  });
}

export const safetyAudit = (call: Call) => ({
  retainedVaginalPacks: retainedPacks(call),
  vaginalExaminationOverrides: entriesOf(call, 'LABOUR_WARD_ADMISSION')
    .flatMap(entry => {
      const { veContraindications = [], veAt, veOverrideReason } = entry.examination ?? {};
      // Listed only when there were contraindications and the examination took place all the same.
      // A missing reason does not remove the entry, so it remains visible that none was given.
      if (veContraindications.length === 0 || !veAt) return [];
      return {
        labourAdmissionId: entry._id,
        admissionDate: momentOf(call, entry),
        veContraindications,
        veAt,
        veOverrideReason,
        recordedByDesignation: entry.authorDesignation,
      };
    })
    .sort((a, b) => b.veAt.localeCompare(a.veAt)),
});
