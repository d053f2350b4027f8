import { roleName } from '#servers/kit/accounts';
import { listed, refuse } from '#servers/kit/answers';
import { type Call, routes } from '#servers/kit/routes';
import type { Fields, Row } from '#servers/kit/table';
import { harbour } from '#servers/sample/facilities';
import type { Department } from '#servers/sample/places';
import {
  departmentsHere,
  openWork,
  staffOfDepartment,
  switchDepartment,
  waitingWork,
  wardsOfDepartment,
} from '#servers/shared/departmentFigures';
import type { Facility } from '#servers/shared/levels';
import { featuresOf, MODULES } from '#servers/shared/levels';

interface Template {
  code: string;
  name: string;
  category: string;
  careSetting: string;
  /** From which level of the facility it comes. */
  level: number;
  /** The facility's module without which it can't work. */
  needs?: string;
  inClinics?: boolean;
  births?: boolean;
}

type Rest = Partial<Pick<Template, 'needs' | 'inClinics' | 'births'>>;
const group = (category: string, careSetting: string, rows: [string, string, number, Rest?][]): Template[] =>
  rows.map(([code, name, level, rest]) => ({ code, name, category, careSetting, level, ...rest }));

const TEMPLATES: Template[] = [
  ...group('Primary Care', 'Outpatient', [
    ['OPD', 'Outpatients', 1, { inClinics: true }],
    ['DENT', 'Dental', 2, { inClinics: true }],
    ['PSY', 'Mental Health', 3, { inClinics: true }],
  ]),
  ...group('Medical', 'Inpatient', [
    ['ED', 'Emergency', 3],
    ['MED', 'Internal Medicine', 4],
    ['ICU', 'Intensive Care', 5],
    ['NEPH', 'Kidney Unit', 6],
  ]),
  ...group('Clinics', 'Outpatient', [
    ['EYE', 'Eye Clinic', 4, { inClinics: true }],
    ['ENT', 'Ear, Nose & Throat', 4],
    ['ONC', 'Cancer Clinic', 5],
    ['STI', 'Sexual Health Clinic', 2, { inClinics: true }],
    ['ART', 'ART Clinic', 2, { inClinics: true }],
    ['PHYS', 'Physiotherapy', 4],
    ['TRIAL', 'Clinical Trials Unit', 6, { needs: 'research' }],
  ]),
  ...group('Surgical', 'Inpatient', [
    ['SUR', 'Surgery', 4],
    ['CTS', 'Heart Surgery', 7],
    ['TRP', 'Transplant Unit', 7],
  ]),
  ...group('Maternal & Child', 'Inpatient', [
    ['PAED', 'Paediatrics', 3, { inClinics: true }],
    ['OBG', 'Obstetrics & Gynaecology', 3, { births: true }],
    ['NEO', 'Newborn Unit', 5, { births: true }],
    ['GYN', "Women's Clinic", 4],
  ]),
  ...group('Diagnostic & Support', 'Diagnostic & Support', [
    ['RAD', 'Radiology', 4],
    ['NUC', 'Nuclear Medicine', 7],
  ]),
];

const RUNNING = ['enabled', 'read_only', 'locked_on'];
const isRunning = (department: Department | undefined) => RUNNING.includes(String(department?.state));
const isLocked = (department: Department | undefined) => String(department?.state).startsWith('locked');

const isSuperAdmin = ({ user }: Call) => user.roles.some(role => roleName(role) === 'super admin');
function needSuperAdmin(call: Call): void {
  if (!isSuperAdmin(call)) refuse(403, 'Only the facility Super Admin can switch departments on or off');
}

const requestsOf = (call: Call) => call.table('department-requests').by('facilityId', call.facilityId);
const isPending = ({ status }: Row) => status === 'pending';

function availabilityOf(call: Call, template: Template): { availability: string; reason?: string } {
  const facility = call.table<Facility & Fields>('facilities').get(call.facilityId);
  const { serviceLevel, features = {} } = featuresOf(call).get(call.facilityId) ?? {};
  const allowed = requestsOf(call).some(
    each => each.templateCode === template.code && each.status === 'approved',
  );
  if (allowed) return { availability: 'exception' };
  if (facility?.organizationType === 'clinic' && !template.inClinics)
    return { availability: 'unavailable', reason: 'organization_type' };
  if (template.births && facility?.hasBirthManagement === false)
    return { availability: 'unavailable', reason: 'birth_management' };
  if (template.needs && features[template.needs] !== 'enabled') return { availability: 'blocked' };
  if (serviceLevel === undefined || template.level === serviceLevel) return { availability: 'optional' };
  return template.level < serviceLevel ? { availability: 'included' } : { availability: 'unavailable' };
}

/** The platform decides how many clinical departments a facility may run. */
const limitOf = (call: Call) =>
  call.table<{ maxDepartments?: number }>('department-limits').get(call.facilityId)?.maxDepartments;

const isClinical = ({ careSetting }: Department) => careSetting !== 'Diagnostic & Support';

function catalogue(call: Call) {
  const own = departmentsHere(call);
  const requests = requestsOf(call).filter(isPending);
  const [maxDepartments, usedDepartments] = [
    limitOf(call),
    own.filter(each => isRunning(each) && isClinical(each)).length,
  ];
  const limitReached = maxDepartments !== undefined && usedDepartments >= maxDepartments;
  const maySwitch = isSuperAdmin(call);
  const entries = TEMPLATES.map(template => {
    const { code, name, category, careSetting, needs } = template;
    const department = own.find(({ templateCode }) => templateCode === code);
    const offer = availabilityOf(call, template);
    const pendingRequestId = requests.find(({ templateCode }) => templateCode === code)?._id;
    const isOffered = ['included', 'optional', 'exception'].includes(offer.availability);
    const runs = isRunning(department);
    const lock = isLocked(department);
    const live = department && openWork(call, department._id);
    return {
      ...{ code, name, category, careSetting, ...offer, lock, limitReached, pendingRequestId },
      department: department && {
        id: department._id,
        name: department.name,
        state: department.state,
        stateReason: department.stateReason,
      },
      // One that takes nobody new counts as running, and is opened again all the same.
      canEnable:
        maySwitch && isOffered && !lock && (department?.state === 'read_only' || (!runs && !limitReached)),
      canDisable: maySwitch && runs && !lock,
      canRequest:
        maySwitch && !runs && !offer.reason && offer.availability === 'unavailable' && !pendingRequestId,
      ...(offer.availability === 'blocked' && {
        blockedBy: [needs],
        blockedByLabels: MODULES.filter(({ featureKey }) => featureKey === needs).map(({ label }) => label),
      }),
      liveData: live && {
        futureAppointments: live.appointments.length,
        openAdmissions: live.stays.length,
      },
    };
  });
  return {
    entries,
    maxDepartments,
    usedDepartments,
    legacy: featuresOf(call).get(call.facilityId)?.serviceLevel === undefined,
    pendingLimitRequestId: requests.find(({ kind }) => kind === 'limit')?._id,
    customDepartments: own
      .filter(({ templateCode }) => !templateCode)
      .map(({ _id, name, state }) => ({ id: _id, name, state, canSwitch: maySwitch })),
  };
}

function enable(call: Call<'code'>) {
  needSuperAdmin(call);
  const entry = catalogue(call).entries.find(({ code }) => code === call.params.code);
  if (!entry) return refuse(404, 'There is no such department');
  if (!entry.canEnable)
    refuse(
      422,
      entry.limitReached ? 'The facility runs as many departments as it may' : 'Not available here',
    );
  const reason = String(call.body.reason ?? '');
  const before = departmentsHere(call).find(({ _id }) => _id === entry.department?.id);
  const { code, name, careSetting } = entry;
  const department =
    before ??
    call.table<Department>('departments').add({
      ...{ name, careSetting, code, templateCode: code, status: 'active', state: '' },
      ...{ facilityId: call.facilityId, acceptsConsultations: true },
    });
  switchDepartment(call, department, 'enabled', reason);
  return catalogue(call);
}

function departmentHere(call: Call<'id'>): Department & Row {
  const department = departmentsHere(call).find(({ _id }) => _id === call.params.id);
  return department ?? refuse(404, 'Department not found');
}

function preview(call: Call<'id'>) {
  const { _id } = departmentHere(call);
  const { stays, appointments } = openWork(call, _id);
  const waiting = waitingWork(call, _id);
  return {
    waiting,
    staff: staffOfDepartment(call, _id).length,
    futureAppointments: appointments.length,
    openAdmissions: stays.length,
    wards: wardsOfDepartment(call, _id).length,
    result: stays.length + appointments.length + waiting.length > 0 ? 'read_only' : 'disabled',
  };
}

/** Whom it has, it goes on caring for: it is off only once nobody depends on it. */
function disable(call: Call<'id'>) {
  needSuperAdmin(call);
  const reason = String(call.body.reason ?? '').trim();
  if (reason.length < 3) refuse(400, 'A reason is required.');
  const department = departmentHere(call);
  if (isLocked(department)) refuse(403, 'Locked by a Platform Admin');
  const impact = preview(call);
  switchDepartment(call, department, impact.result, reason);
  return { catalogue: catalogue(call), impact };
}

export default routes(ehr => {
  ehr.sample('department-limits', () => [{ _id: harbour._id, maxDepartments: 18 }]);
  ehr.get('/departments/me/catalogue', catalogue);
  ehr.post('/departments/me/:code/enable', enable);
  ehr.get('/departments/me/:id/disable-preview', preview);
  ehr.post('/departments/me/:id/disable', disable);
  ehr.get('/departments/me/requests', call => listed(requestsOf(call)));
  ehr.post('/departments/me/requests', call => {
    needSuperAdmin(call);
    if (String(call.body.justification ?? '').trim().length < 10) refuse(400, 'Please explain why');
    const { _id, ...request } = call.body;
    return call.table('department-requests').add({
      ...request,
      status: 'pending',
      facilityId: call.facilityId,
      requestedByEmail: call.user.email,
    });
  });
  ehr.post('/departments/me/requests/:id/withdraw', call => {
    needSuperAdmin(call);
    const request = call.table('department-requests').need(call.params.id);
    if (!isPending(request)) refuse(422, 'This request has been decided', { code: 'ALREADY_DECIDED' });
    return call.table('department-requests').update(request._id, { status: 'withdrawn' });
  });
  ehr.get('/departments/me/history', call => {
    const { departmentId } = call.query;
    const rows = call.table('department-changes').by('facilityId', call.facilityId);
    return listed(rows.filter(each => !departmentId || each.departmentId === departmentId).toReversed());
  });
});
