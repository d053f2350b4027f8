import { DEPARTMENT_ROUTES as at } from '#areas/departments/services/departmentRoutes';
import { impairmentOf } from '#core/clinical/eyesight';
import { refuse } from '#servers/kit/answers';
import { type Call, checkRequired, routes } from '#servers/kit/routes';
import type { Fields } from '#servers/kit/table';
import type { CervicalScreen, EyeExam, EyeSurgery, FamilyPlanning } from '#servers/sample/clinicsBoards';
import { clinicPatient, keptOf, noteClinic } from '#servers/shared/clinics';
import { todayOf } from '#servers/shared/departmentPatients';
import type { Enrolment } from '#servers/shared/enrolments';

const newest = <Row>(rows: Row[], dayOf: (row: Row) => string) =>
  rows.sort((a, b) => dayOf(b).localeCompare(dayOf(a)));

/** The fields of a form that were sent; an emptied one is taken away. */
const sent = (body: Fields, names: readonly string[]): Fields =>
  Object.fromEntries(names.filter(name => name in body).map(name => [name, body[name] || undefined]));

function refuseAhead(call: Call, ...names: string[]): void {
  for (const name of names)
    if (String(call.body[name] ?? '') > todayOf(call)) refuse(422, 'This day has not come yet');
}

const about = ({ _id, patientId, facilityId }: Enrolment, call: Call) => ({
  ...{ enrolmentId: _id, patientId, facilityId, recordedBy: call.user._id },
  createdAt: new Date().toISOString(),
});

/** What the clinic keeps of this very patient, also from an earlier enrolment. */
const ownOf = <T extends { enrolmentId: string }>(
  call: Call,
  table: string,
  enrolment: Enrolment,
  id: unknown,
) =>
  keptOf<T>(call, table, enrolment).find(({ _id }) => _id === id) ?? refuse(404, 'There is no such record');

const SCREEN = ['method', 'cytology', 'result', 'screenedOn', 'treatedOn'];

function saveScreen(call: Call) {
  const { enrolment } = clinicPatient(call, 'edit');
  const { screen: id } = call.params as Fields;
  refuseAhead(call, 'screenedOn', 'treatedOn');
  const before = id ? ownOf<CervicalScreen>(call, 'cervical-screens', enrolment, id) : undefined;
  if (!before) checkRequired(call.body, ['method', 'result', 'screenedOn']);
  const screen = { ...before, ...sent(call.body, SCREEN) } as CervicalScreen;
  if (screen.treatedOn && screen.treatedOn < screen.screenedOn)
    refuse(422, 'Nobody is treated before the screen that led to it');
  noteClinic(call, enrolment, before ? 'update' : 'create', 'Cervical screen');
  const table = call.table<CervicalScreen>('cervical-screens');
  return before ? table.update(before._id, screen) : table.add({ ...screen, ...about(enrolment, call) });
}

/** One method at a time: the new one takes the place of the former. */
function savePlanning(call: Call) {
  const { enrolment } = clinicPatient(call, 'edit');
  checkRequired(call.body, ['method']);
  const { method, nextDueOn } = call.body as Record<string, string>;
  if (method !== 'none' && !nextDueOn) refuse(400, 'Say when she comes again');
  noteClinic(call, enrolment, 'update', 'Family planning');
  const table = call.table<FamilyPlanning>('family-planning');
  const [before] = table.by('enrolmentId', enrolment._id);
  const fields = { method: method!, nextDueOn: method === 'none' ? '' : nextDueOn! };
  return before ? table.update(before._id, fields) : table.add({ ...fields, ...about(enrolment, call) });
}

function addExam(call: Call) {
  const { enrolment } = clinicPatient(call, 'edit');
  checkRequired(call.body, ['examinedOn']);
  refuseAhead(call, 'examinedOn');
  const found = sent(call.body, ['examinedOn', 'vaRight', 'vaLeft', 'iopRight', 'iopLeft', 'notes']);
  if (Object.keys(found).length < 2) refuse(400, 'Enter what was found');
  noteClinic(call, enrolment, 'create', 'Eye examination');
  return call.table<EyeExam>('eye-exams').add({
    ...(found as unknown as EyeExam),
    impairment: impairmentOf([found.vaRight, found.vaLeft]) ?? '',
    ...about(enrolment, call),
  });
}

const OPERATION = [
  ...['procedure', 'eye', 'priority', 'preOpVa'],
  ...['status', 'scheduledFor', 'doneOn', 'postOpVa'],
];

function saveOperation(call: Call) {
  const { enrolment } = clinicPatient(call, 'edit');
  const { operation: id } = call.params as Fields;
  refuseAhead(call, 'doneOn');
  const before = id ? ownOf<EyeSurgery>(call, 'eye-surgery', enrolment, id) : undefined;
  if (!before) checkRequired(call.body, ['procedure', 'eye']);
  const first = { status: 'waiting', priority: 'routine', listedOn: todayOf(call) };
  const operation = { ...(before ?? first), ...sent(call.body, OPERATION) } as EyeSurgery;
  if (operation.status === 'scheduled' && !operation.scheduledFor) refuse(400, 'Choose the day');
  if (operation.status === 'done' && !operation.doneOn) refuse(400, 'Say when it was done');
  const isTwice = keptOf<EyeSurgery>(call, 'eye-surgery', enrolment).some(
    each =>
      each._id !== before?._id &&
      ['waiting', 'scheduled'].includes(each.status) &&
      each.procedure === operation.procedure &&
      each.eye === operation.eye,
  );
  if (isTwice && ['waiting', 'scheduled'].includes(operation.status))
    refuse(409, 'This eye is on the list for it already', { code: 'DUPLICATE' });
  noteClinic(call, enrolment, before ? 'update' : 'create', 'Eye operation');
  const table = call.table<EyeSurgery>('eye-surgery');
  return before
    ? table.update(before._id, operation)
    : table.add({ ...operation, ...about(enrolment, call) });
}

/** What the recalls and the surgery list of the women's and the eye clinic are made of. */
export default routes(ehr => {
  ehr.get(at.gynecologyPatient, call => {
    const { enrolment } = clinicPatient(call);
    return {
      screens: newest(
        keptOf<CervicalScreen>(call, 'cervical-screens', enrolment),
        ({ screenedOn }) => screenedOn,
      ),
      familyPlanning: keptOf<FamilyPlanning>(call, 'family-planning', enrolment)[0] ?? null,
    };
  });
  ehr.post(at.cervicalScreens, saveScreen);
  ehr.patch(at.cervicalScreen, saveScreen);
  ehr.post(at.familyPlanning, savePlanning);

  ehr.get(at.eyePatient, call => {
    const { enrolment } = clinicPatient(call);
    return {
      exams: newest(keptOf<EyeExam>(call, 'eye-exams', enrolment), ({ examinedOn }) => examinedOn),
      operations: newest(keptOf<EyeSurgery>(call, 'eye-surgery', enrolment), ({ listedOn }) => listedOn),
    };
  });
  ehr.post(at.eyeExams, addExam);
  ehr.post(at.eyeOperations, saveOperation);
  ehr.patch(at.eyeOperation, saveOperation);
});
