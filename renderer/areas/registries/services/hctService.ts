import { openPdf } from '#areas/forms/services/pdfWindow';
import { saying } from '#areas/specialty/services/clinicAnswers';
import { apiClient } from '#core/http/apiClient';
import { asText, expectRecord, type Fields, inside, isRecord, listOf } from '#core/kit/answers';
import { code, flag, number, type RecordBy, recordReader, reference, text } from '#core/kit/records';
import { routeCalls } from '#core/kit/routeCalls';
import { saveFile } from '#ui/files/saveFile';
import { HCT_ROUTES } from './hctRoutes';

/** Somebody who was tested has to trust that nobody hears of it: no call leaves anything on the device. */
const { addressOf, read, write } = routeCalls(HCT_ROUTES, { collection: 'hct', confidential: true });

const hctRecordOf = recordReader('record', {
  serialNo: text('serialNo'),
  patientId: reference('patientId', 'patient'),
  testDate: record => text('testDate')(record) || text('createdAt')(record).slice(0, 10),
  entryPoint: text('entryPoint'),
  /** "draft", "in_progress" or "completed". */
  status: code('status'),
  voided: flag('voided'),
  voidReason: text('voidReason'),
  /** The person who looks may not know it. */
  restricted: flag('restricted'),
  knownPositive: flag('knownPositive'),
  testingDeclined: flag('testingDeclined'),
  /** Worked out by the server from the tests. */
  finalResult: code('finalResult'),
  repeatDue: text('repeatDue', 'repeatTestDate'),
  referralId: reference('referralId', 'referral'),
  linkedAt: text('linkedAt', 'linkageConfirmedAt'),
  linkageNote: text('linkageNote'),
  /** Every answer of the session, by the names of its fields. */
  answers: record => record,
});
export type HctRecord = RecordBy<typeof hctRecordOf>;

export interface HctOption {
  value: string;
  label: string;
}

/** The lists from which a session is answered; what a server does not offer is not asked. */
export type HctCatalogue = Readonly<Record<string, readonly HctOption[]>>;

const catalogueOf = (answer: unknown): HctCatalogue =>
  Object.fromEntries(
    Object.entries(expectRecord(answer)).flatMap(([name, list]) =>
      Array.isArray(list)
        ? [
            [
              name,
              list.map(each =>
                isRecord(each)
                  ? { value: asText(each.value), label: asText(each.label) || asText(each.value) }
                  : { value: asText(each), label: asText(each) },
              ),
            ],
          ]
        : [],
    ),
  );

const figures = {
  entryPoint: text('entryPoint'),
  label: text('label'),
  /** Some servers tell only how many there were. */
  sessions: (row: Fields): Fields => (isRecord(row.sessions) ? row.sessions : { total: row.sessions }),
  tested: (row: Fields) => inside(row.tested),
  positive: (row: Fields) => inside(row.positive),
  /** Per cent. */
  positivity: number('positivity'),
  indeterminate: number('indeterminate'),
  referredArt: number('referredArt'),
  linked: number('linked'),
  declined: number('declined'),
  knownPositive: number('knownPositive'),
  linkage: number('linkage'),
};
const summaryRow = recordReader('row', figures);
export type HctSummaryRow = RecordBy<typeof summaryRow>;

/** The session as it stands after a step. */
async function sessionAfter(writing: Promise<unknown>): Promise<Fields> {
  const answer = await saying(writing);
  return inside(isRecord(answer) && isRecord(answer.data) ? answer.data : answer);
}

export interface NewHctSession {
  patientId: string;
  departmentId?: string;
  /** The visit to the STI clinic during which somebody is tested. */
  stiVisitId?: string;
  fields: Fields;
}

/** HIV counselling and testing. Results are restricted, so that records live on the server alone. */
export const hctService = {
  catalogue: async (signal?: AbortSignal) => catalogueOf(await read('catalogue', [], {}, signal)),
  worklist: async (signal?: AbortSignal) => hctRecordOf.list(await read('worklist', [], {}, signal)),
  /** Fails with 403 for whoever may not see it. */
  summary: async (from: string, to: string, signal?: AbortSignal) => {
    const answer = expectRecord(await read('summary', [], { from, to }, signal));
    return {
      byEntryPoint: listOf<Fields>(answer.byEntryPoint).map(summaryRow),
      total: summaryRow(inside(answer.total)),
      consentSignaturePct: number('completeness.consentSignaturePct')(answer),
      postTestCounsellingPct: number('completeness.postTestCounsellingPct')(answer),
    };
  },
  forPatient: async (patientId: string, signal?: AbortSignal) =>
    hctRecordOf.list(await read('ofPatient', [patientId], {}, signal)),
  get: async (recordId: string, signal?: AbortSignal) =>
    hctRecordOf.one(await read('record', [recordId], {}, signal)),

  create: (session: NewHctSession) => sessionAfter(write('create', [], session)),
  update: (recordId: string, fields: Fields) => sessionAfter(write('update', [recordId], { fields })),
  complete: (recordId: string) => sessionAfter(write('complete', [recordId])),
  confirmLinkage: (recordId: string, body: object) => sessionAfter(write('confirmLinkage', [recordId], body)),
  linkReferral: (recordId: string, referralId: string) =>
    sessionAfter(write('linkReferral', [recordId], { referralId })),
  void: (recordId: string, reason: string) => sessionAfter(write('void', [recordId], { reason })),
  print: async (recordId: string): Promise<void> => {
    const file = await apiClient.getBlob(
      addressOf('print', [recordId]),
      status => `Print failed (${status})`,
    );
    if (!openPdf(file)) await saveFile({ name: 'hct.pdf', content: file, type: 'application/pdf' });
  },
};
