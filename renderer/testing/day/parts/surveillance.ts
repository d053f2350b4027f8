/*
 * Has two roles do the same work on one set of surveillance records, and tests that no entry is
 * lost or doubled, that edits of different fields both stay, and that each patient counts once.
 * One function makes the editing acts for five kinds of record, and one table of entries drives
 * both the acts that add something and the promise about them. Each edit reads the record again
 * just before it saves and takes over what others changed meanwhile. The morning seeds fifteen
 * events with a pair for each, and the last promise works out from the decided pairs how many
 * cases the figures should show.
 */
import { ruleChanges } from '#areas/surveillance/alerts/rules/ruleChanges';
import { formOfRule } from '#areas/surveillance/alerts/rules/ruleRules';
import { captureBody } from '#areas/surveillance/capture/captureRules';
import {
  createMappingBody,
  EMPTY_MAPPING,
  editedMapping,
  editMappingBody,
  formOfMapping,
  newMapping,
} from '#areas/surveillance/classification/mappingRules';
import { drugChanges, drugForm } from '#areas/surveillance/pharmacy/stockRules';
import {
  editIndicatorBody,
  indicatorForm,
  newIndicatorBody,
  programmeForm,
} from '#areas/surveillance/programmes/programmeRules';
import { changesOf } from '#areas/surveillance/services/changesOf';
import { decidePair } from '#areas/surveillance/services/decidePair';
import { patientIdentityPairOf } from '#areas/surveillance/services/patientIdentityPair';
import { surveillanceStockItemOf } from '#areas/surveillance/services/pharmacyStock';
import { aggregateRowOf } from '#areas/surveillance/services/surveillanceAggregate';
import { surveillanceAlertOf } from '#areas/surveillance/services/surveillanceAlert';
import { surveillanceAlertRuleOf } from '#areas/surveillance/services/surveillanceAlertRule';
import { surveillanceApiClient as client } from '#areas/surveillance/services/surveillanceApiClient';
import { isoDateFromToday } from '#areas/surveillance/services/surveillanceDays';
import {
  surveillanceIndicatorOf,
  surveillanceProgrammeOf,
} from '#areas/surveillance/services/surveillanceProgramme';
import { normalizeSyndromeMapping } from '#areas/surveillance/services/syndromeMapping';
import { inside } from '#core/kit/answers';
import { differencesSince, withPartsOf } from '#ui/dialogs/meanwhileRules';
import type { Act, DayPart, Person } from '../dayPart';

/** Three records of each patient, and so three pairs, which the index names in any order. */
const PATIENTS = 5;
/**
 * Events 0 to 2 belong to the first patient, 3 to 5 to the second, and so on up to 14.
 */
const EVENTS = Array.from({ length: PATIENTS * 3 }, (_, at) => `event-${at}`);
const PLACE = { countryCode: 'PG', regionCode: 'MOMASE', districtCode: 'MPL' };
const HOSPITAL = '7c2f1a52-0000-4000-8000-000000000001';

/**
 * What the shared edit needs to know of one kind of record: how to read it, how to turn it into a
 * form, which fields to touch, and how to send it back.
 */
interface Edited<Row extends { _id: string }, Form extends object> {
  list: () => Promise<Row[]>;
  form: (row: Row) => Form;
  /** The texts of it that people change. */
  fields: readonly (keyof Form & string)[];
  /**
   * The last form is that of the record as it was found just before saving, not as it was opened.
   * What differs between the two forms is what this person changes.
   */
  save: (row: Row, form: Form, before: Form) => Promise<unknown>;
}

/** What a form does that writes a record which others change, too. */
const edits =
  <Row extends { _id: string }, Form extends object>(what: string, kind: Edited<Row, Form>) =>
  async ({ pick, press, think }: Person) => {
    const row = pick(await kind.list());
    const field = pick(kind.fields);
    if (!row || !field) return;
    // The form as it was opened. Others can save during the pause that follows, and the comparison
    // with this state shows what they changed.
    const first = kind.form(row);
    await think();
    // Made before the press and completed during it: the value that the mark replaces is known
    // only once the record has been read again.
    const facts: Record<string, unknown> = { id: row._id, field };
    await press(
      `edit ${what}`,
      async mark => {
        const yours = { ...first, [field]: mark };
        // If the second reading fails or the record is not in it, the edit goes on from the form
        // as opened, as if nobody else had changed anything.
        const found = (await kind.list().catch(() => [])).find(({ _id }) => _id === row._id);
        const theirs = found ? kind.form(found) : first;
        // If the mark is already stored, the earlier value has to stay. Otherwise the mark would
        // be noted as the value before, and the promise would take an edit that held for one that
        // was lost.
        if (theirs[field] !== mark) facts.was = theirs[field];
        // Changes of others that do not clash are taken over into this form. If one person marks
        // the strength of a medicine while another marks its dose form, the later save has to
        // carry both.
        const others = differencesSince(first, { yours, theirs }).filter(({ clash }) => !clash);
        return kind.save(row, withPartsOf(yours, theirs, others), theirs);
      },
      facts,
    );
  };

/**
 * Only fields that differ between the two forms are sent, so fields that nobody touched here do
 * not overwrite newer values.
 */
const programme = edits('programme', {
  list: async () => surveillanceProgrammeOf.list(await client.getProgrammes({ limit: 50 })),
  form: programmeForm,
  fields: ['name', 'description'],
  save: ({ _id }, form, before) => client.updateProgramme(_id, changesOf(form, before)),
});
/**
 * Both forms are turned into request bodies before they are compared, so that the differences have
 * the shape the server takes.
 */
const indicator = edits('indicator', {
  list: async () => surveillanceIndicatorOf.list(await client.listIndicators({ limit: 100 })),
  form: indicatorForm,
  fields: ['numeratorDefinition', 'unit'],
  save: ({ _id }, form, before) =>
    client.updateIndicator(_id, changesOf(editIndicatorBody(form), editIndicatorBody(before))),
});
/**
 * Here the row as first read, and not the form found later, is what the body is made against.
 */
const mapping = edits('mapping', {
  list: async () => normalizeSyndromeMapping.list(await client.listSyndromeMappings({ limit: 25 })),
  form: formOfMapping,
  fields: ['description', 'caseDefinition'],
  save: (row, form) => client.updateSyndromeMapping(row._id, editMappingBody(editedMapping(row, form), row)),
});
const medicine = edits('medicine', {
  list: async () => surveillanceStockItemOf.list(await client.getPharmacyInventory({ limit: 25 })),
  form: drugForm,
  fields: ['doseForm', 'strength'],
  save: ({ _id }, form, before) =>
    client.updatePharmacyInventory(_id, changesOf(drugChanges(form), drugChanges(before))),
});
/**
 * The suppression reason is a plain field in the form but lies within the suppression object in
 * the stored rule. The promise about edits makes an exception for it.
 */
const rule = edits('rule', {
  list: async () => surveillanceAlertRuleOf.list(await client.getAlertRules({ limit: 25 })),
  form: formOfRule,
  fields: ['severity', 'suppressionReason'],
  save: (row, form, before) => client.updateAlertRule(row._id, ruleChanges(form, before, row)),
});
const EDITS = { programme, indicator, mapping, medicine, rule };
/**
 * The type asks for a table for each kind of edit. The keys also have to equal the names given to
 * edits above, because the promise looks up deeds by them.
 */
const TABLES: Record<keyof typeof EDITS, string> = {
  programme: 'programmes',
  indicator: 'indicators',
  mapping: 'syndrome-mappings',
  medicine: 'pharmacy-stock',
  rule: 'alert-rules',
};

/**
 * The notes hold the mark of the latest decision, which shows whose decision stands.
 */
interface Pair {
  _id: string;
  status: string;
  sourceEventId: string;
  candidateEventId: string;
  notes?: string;
}

async function decide({ pick, press, think, dice }: Person) {
  const pairs = patientIdentityPairOf.list(await client.getPmiReviewQueue({ limit: 100 }));
  // An accepted pair is left alone, while rejected and deferred ones can be decided again, so
  // people may change each other's decisions.
  const pair = pick(pairs.filter(({ status }) => status !== 'accepted'));
  if (!pair) return;
  // Three of five choices accept, so that enough records are joined for the count to be tested.
  const action = dice.pick(['accept', 'accept', 'accept', 'reject', 'defer'] as const);
  await think();
  await press('decide pair', notes => decidePair(pair, { action, notes, resolution: action }), {
    id: pair._id,
    action,
  });
}

/**
 * Cases in one tally. The promise about the figures multiplies the stored tallies by this number.
 */
const HOW_MANY = 3;
/** What people enter anew, with the table and the field that keep the mark. */
const ENTRIES: Record<string, [table: string, field: string, add: (mark: string) => Promise<unknown>]> = {
  tally: [
    'gp-captures',
    'notes',
    note => {
      // The form takes counts as text, as they are typed. The label has to be one that the capture
      // rules know.
      const counts = { 'Suspected Dengue': String(HOW_MANY) };
      const form = {
        eventDate: isoDateFromToday(),
        time: '',
        facility: HOSPITAL,
        clinician: '',
        counts,
        note,
      };
      return client.createGpQuickCapture(captureBody(form, []));
    },
  ],
  programme: ['programmes', 'code', code => client.createProgramme({ ...programmeForm(), name: code, code })],
  indicator: [
    'indicators',
    'code',
    code => {
      // The first argument is the id of the programme seeded in the morning, so that record has to
      // keep its id.
      const form = { ...indicatorForm(), name: code, code, unit: 'Cases', numeratorDefinition: 'All' };
      return client.createIndicator(newIndicatorBody('programme', form));
    },
  ],
  mapping: [
    'syndrome-mappings',
    'syndromeCategory',
    syndromeTag => {
      // The mark is sent as the syndrome tag and found again in the stored field syndromeCategory,
      // which is why the table above names another field than the form.
      const counts = { programCode: 'DENGUE', indicatorCode: 'DENGUE' };
      const form = { ...EMPTY_MAPPING, ...counts, code: syndromeTag, syndromeTag };
      return client.createSyndromeMapping(createMappingBody(newMapping(form)));
    },
  ],
};

async function handleAlert({ pick, press, think, dice }: Person) {
  const alert = pick(surveillanceAlertOf.list(await client.getAlerts({ limit: 25 })));
  if (!alert) return;
  // The step is chosen without regard to the state of the alert, so some requests may come out of
  // turn, such as acknowledging an alert that is already resolved.
  const step = dice.pick(['acknowledgeAlert', 'investigateAlert', 'resolveAlert'] as const);
  await think();
  await press('handle an alert', () => client[step](alert._id), { step });
}

/**
 * Covers today, the date of the seeded events. Run while pairs are being decided, it must neither
 * add cases twice nor drop them, which the sum in the last promise would show.
 */
const countAnew = () =>
  client.reprocessLateSync({ startDate: isoDateFromToday(), endDate: isoDateFromToday() });

/**
 * Each name begins with the role, because the acts of both roles end up in one object and equal
 * names would replace each other.
 */
const actsOf = (by: string): Record<string, Act> => ({
  [`${by} decides about two records`]: { by, often: 5, act: decide },
  [`${by} handles an alert`]: { by, act: handleAlert },
  [`${by} has the day counted anew`]: { by, act: countAnew },
  ...Object.fromEntries(Object.entries(EDITS).map(([what, act]) => [`${by} edits a ${what}`, { by, act }])),
  ...Object.fromEntries(
    Object.entries(ENTRIES).map(([what, [, , add]]) => [
      `${by} adds a ${what}`,
      { by, act: ({ press }: Person) => press(`add ${what}`, add) },
    ]),
  ),
});

export default {
  // Collections carry the prefix "surveillance:" here, while the promises read them by their bare
  // name with the service as second argument.
  morning: () => ({
    'surveillance:facilities': [
      { _id: HOSPITAL, name: 'Lae', facilityType: 'hospital', ...PLACE, reportedUntil: 0, beds: 20 },
    ],
    'surveillance:events': EVENTS.map(_id => ({
      _id,
      ...PLACE,
      facilityId: HOSPITAL,
      eventDate: isoDateFromToday(),
      countValue: 1,
      programCode: 'DENGUE',
      indicatorCode: 'DENGUE',
      status: 'processed',
      payload: {},
    })),
    'surveillance:pmi-reviews': EVENTS.map((_, at) => {
      // Joins the three records of a patient in a ring. For 5 this gives 5 - 2 + 0 = 3, so events
      // 3, 4 and 5 make the pairs 3-4, 4-5 and 5-3. No pair reaches across to another patient.
      const next = at - (at % 3) + ((at + 1) % 3);
      const side = (record: number) => ({ name: `Record ${record}`, source: 'ehr' });
      return {
        _id: `pair-${at}`,
        ...PLACE,
        status: 'pending',
        patientA: side(at),
        patientB: side(next),
        sourceEventId: EVENTS[at],
        candidateEventId: EVENTS[next],
        flaggedAt: new Date().toISOString(),
      };
    }),
    'surveillance:programmes': [
      {
        _id: 'programme',
        countryCode: 'PG',
        code: 'DENGUE',
        name: 'Dengue',
        description: 'Fever',
        status: 'active',
      },
    ],
    'surveillance:indicators': [
      {
        _id: 'indicator',
        countryCode: 'PG',
        programId: 'programme',
        programCode: 'DENGUE',
        code: 'DENGUE',
        name: 'Cases',
        unit: 'Cases',
        numeratorDefinition: 'All',
      },
    ],
    'surveillance:syndrome-mappings': [
      {
        _id: 'mapping',
        countryCode: 'PG',
        icd10Code: 'A90',
        description: 'Dengue',
        caseDefinition: 'Fever',
        status: 'active',
      },
    ],
    'surveillance:pharmacy-stock': [
      {
        _id: 'medicine',
        facilityId: HOSPITAL,
        drugName: 'Paracetamol',
        doseForm: 'Tablet',
        strength: '500 mg',
      },
    ],
    'surveillance:alerts': Array.from({ length: 4 }, (_, at) => ({
      _id: `alert-${at}`,
      ...PLACE,
      geographyCode: 'MPL',
      title: 'Dengue',
      description: '',
      status: 'new',
      severity: 'alert',
      programCode: 'DENGUE',
      createdAt: new Date().toISOString(),
    })),
    'surveillance:alert-rules': [
      {
        _id: 'rule',
        indicatorId: 'indicator',
        countryCode: 'PG',
        geographyLevel: 'country',
        severity: 'alert',
        thresholdValue: 5,
        baselineWindowDays: 30,
        suppression: { enabled: true, reason: 'Campaign' },
      },
    ],
  }),

  acts: { ...actsOf('surveillance'), ...actsOf('epidemiologist') },

  promises: {
    'what is entered about programmes and cases is there once': {
      async broken({ records, deeds, once }) {
        const problems = await Promise.all(
          Object.entries(ENTRIES).map(async ([what, [table, field]]) => {
            // Each entry names the field in which its mark is stored, so a new kind of entry is
            // tested here without further code.
            const rows = await records(table, 'surveillance');
            return once(
              deeds(`add ${what}`),
              rows.map(row => row[field]),
            );
          }),
        );
        return problems.flat();
      },
    },
    'what two people change of a surveillance record both stays': {
      async broken({ records, deeds }) {
        const problems = await Promise.all(
          Object.entries(TABLES).map(async ([what, table]) => {
            const rows = await records(table, 'surveillance');
            // An edit that was not confirmed may be lost without breaking the promise.
            const done = deeds(`edit ${what}`).filter(({ told }) => told === 'done');
            return done
              .filter(({ facts: { id, field, was } }) => {
                const record = rows.find(({ _id }) => _id === id);
                const suppression = inside(record?.suppression);
                const now = field === 'suppressionReason' ? suppression.reason : record?.[String(field)];
                // Reports a field that is back at the value before this edit. If the strength was
                // "500 mg", became a mark, and reads "500 mg" again, somebody saved an old form
                // over it. A later mark from another person in the same field is fine.
                return now === was;
              })
              .map(
                ({ mark, by, facts }) =>
                  `${what}: ${facts.field} is ${facts.was} again, which ${by} had made ${mark}`,
              );
          }),
        );
        return problems.flat();
      },
    },
    'one patient counts once, and nobody becomes one with whom they were told apart from': {
      on: 'surveillance',
      async broken({ records, deeds }) {
        const pairs = await records<Pair>('pmi-reviews', 'surveillance');
        const all = await records<{ _id: string; duplicateOf?: string }>('events', 'surveillance');
        // Tallies may bring events of their own. Only the seeded ones stand for patients here, and
        // tallies are added to the cases separately.
        const events = all.filter(({ _id }) => EVENTS.includes(_id));
        // Every event starts as a patient of its own, under its own id. Each accepted pair then
        // joins two groups under one id.
        const patientOf = new Map(events.map(({ _id }) => [_id, _id]));
        for (const { status, sourceEventId, candidateEventId } of pairs) {
          // Both ids are read before the loop, which changes the map they come from. If 0-1 and
          // 1-2 are accepted, event 1 first moves to event-0, and then event 2 follows it there,
          // so that all three are one patient.
          const [one, other] = [patientOf.get(sourceEventId), patientOf.get(candidateEventId)];
          if (status === 'accepted')
            for (const [id, patient] of patientOf) if (patient === other) patientOf.set(id, one!);
        }
        const patients = [...new Set(patientOf.values())];
        // The patient of each event that is not marked as a duplicate. Every patient has to appear
        // here exactly once: none would mean a lost case, two a case counted double.
        const counted = events.filter(({ duplicateOf }) => !duplicateOf).map(({ _id }) => patientOf.get(_id));
        // Patients with a pair that is still pending or deferred. A pair whose two records have
        // already become one patient through other pairs holds nobody back.
        const waiting = new Set(
          pairs
            .filter(({ status }) => ['pending', 'deferred'].includes(status))
            .map(each => [patientOf.get(each.sourceEventId), patientOf.get(each.candidateEventId)])
            .flatMap(([one, other]) => (one === other ? [] : [one, other])),
        );
        const sums = aggregateRowOf.list(await client.getAggregates({ periodType: 'monthly', limit: 100 }));
        const tallies = await records('gp-captures', 'surveillance');
        const decided = patients.filter(patient => !waiting.has(patient));
        // Patients that still wait for a decision are not expected in the figures. With all five
        // patients joined and two tallies stored, 5 + 3 * 2 gives 11 cases.
        const cases = decided.length + HOW_MANY * tallies.length;
        const sum = sums.reduce((before, { countValue = 0 }) => before + countValue, 0);
        // Somebody who was told that they accepted a pair has to find their mark in its notes
        // still. Another mark there means that a later decision replaced theirs.
        const accepted = deeds('decide pair').filter(
          ({ told, facts }) => told === 'done' && facts.action === 'accept',
        );
        return [
          ...patients
            .filter(patient => counted.filter(each => each === patient).length !== 1)
            .map(patient => `the patient of ${patient} does not count once`),
          ...pairs
            .filter(
              ({ status, sourceEventId, candidateEventId }) =>
                status === 'rejected' && patientOf.get(sourceEventId) === patientOf.get(candidateEventId),
            )
            .map(({ _id }) => `${_id} was told apart, and is one patient`),
          ...(sum === cases ? [] : [`${cases} cases, and ${sum} in the figures`]),
          ...accepted
            .filter(({ facts, mark }) => pairs.find(({ _id }) => _id === facts.id)?.notes !== mark)
            .map(({ mark, facts }) => `${facts.id} was accepted as ${mark}, and decided otherwise since`),
        ];
      },
    },
  },
} satisfies DayPart;
