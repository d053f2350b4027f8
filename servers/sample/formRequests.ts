/*
 * Makes three sample requests for forms, each from a title, a department and whatever differs from
 * a plain new request. Times are counted from the sample's own clock through its time method, so
 * the rows move along with it.
 */
import type { Sample } from '../kit/sample';
import { sampleId } from '../kit/sample';
import { harbour } from './facilities';
import { departmentNamed } from './places';

/** What departments have asked the form builders for. */
export interface FormRequestRow {
  _id: string;
  title: string;
  purpose: string;
  touchpoint?: string;
  workspaceTab?: string;
  fillerRoles: readonly string[];
  urgency: string;
  status: 'submitted' | 'in_progress' | 'published' | 'declined' | 'withdrawn';
  departmentId: string;
  requestedBy: string;
  requestedByName: string;
  requestedAt: string;
  assignedToName?: string;
  formId?: string;
  formName?: string;
  decidedByName?: string;
  declineReason?: string;
  attachments: readonly { index: number; name: string; size: number; key?: string }[];
  facilityId: string;
  /**
   * Lets rows carry further fields, but also means that a misspelt optional field still compiles.
   */
  [more: string]: unknown;
}

export const formRequests = (sample: Sample): FormRequestRow[] => {
  // The id comes from the title, so two requests need different titles, and a new title means a
  // new id. The extra fields come last and win: 'Visiting hours' turns 'submitted' into
  // 'declined'.
  const request = (title: string, department: string, more: Partial<FormRequestRow>): FormRequestRow => ({
    _id: sampleId('form request', title),
    title,
    purpose: '',
    fillerRoles: [],
    urgency: 'routine',
    status: 'submitted',
    departmentId: departmentNamed(department)._id,
    requestedBy: sampleId('ehr user', 'department'),
    requestedByName: 'Francis Kep',
    requestedAt: sample.time(-2, 10, 20),
    attachments: [],
    facilityId: harbour._id,
    ...more,
  });
  // Not sorted by time: the rows lie two, one and twenty days back. The declined one brings its
  // decider and reason itself, as the type does not demand them.
  return [
    request('Foot check for people with diabetes', 'Outpatients', {
      purpose: 'Each foot: pulses, feeling, skin and nails, so that wounds are found early.',
      touchpoint: 'opd.consultation',
      fillerRoles: ['Nurse', 'Doctor'],
      urgency: 'soon',
    }),
    request('Consent to a blood transfusion', 'Surgery', {
      purpose: 'Who explained the risks, and who agreed. We copy a paper from another hospital now.',
      touchpoint: 'ipd.nursing',
      fillerRoles: ['Doctor'],
      urgency: 'urgent',
      requestedAt: sample.time(-1, 15, 5),
    }),
    request('Visiting hours', 'Paediatrics', {
      purpose: 'Who may visit the child and when.',
      status: 'declined',
      decidedByName: 'Grace Kila',
      declineReason: 'This stands in the admission assessment already.',
      requestedAt: sample.time(-20, 9),
    }),
  ];
};
