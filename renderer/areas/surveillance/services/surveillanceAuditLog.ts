import { type Fields, inside } from '#core/kit/answers';
import { many, type RecordBy, recordReader, reference, text } from '#core/kit/records';

/** What screens know of one entry of the audit log, and under which names the server sends it. */
export const SURVEILLANCE_AUDIT_LOG = {
  /** A code such as "LOGIN_SUCCESS", as it came. */
  action: text('action'),
  actionType: text('actionType'),
  actionDescription: text('actionDescription'),
  actionStatus: text('actionStatus'),
  module: text('module'),
  resourceType: text('resourceType'),
  resourceId: text('resourceId'),
  facilityName: text('facilityName'),
  facilityType: text('facilityType'),
  visitType: text('visitType'),
  performedBy: reference('performedBy'),
  performedByName: text('performedByName'),
  doctorName: text('doctorName'),
  patientName: text('patientName'),
  patientId: reference('patientId'),
  ipAddress: text('ipAddress'),
  device: text('device'),
  sessionId: text('sessionId'),
  location: text('location'),
  createdAt: text('createdAt'),
  timestamp: text('timestamp'),
  /** Whatever the act was about; its `email` names who tried to sign in. */
  payloadJson: (entry: Fields) => inside(entry.payloadJson),
  payloadEmail: text('payloadJson.email'),
  payloadSessionId: text('payloadJson.sessionId'),
  changes: many(
    recordReader('change', { field: text('field'), oldValue: text('oldValue'), newValue: text('newValue') }),
    'changes',
  ),
};

export const surveillanceAuditLogOf = recordReader('log', SURVEILLANCE_AUDIT_LOG);
export type SurveillanceAuditLog = RecordBy<typeof surveillanceAuditLogOf>;
