import type { Fields } from '#core/kit/answers';

/** An ordered test: a record, or its bare code or name. */
export type OrderedTest =
  string | ({ _id?: string; id?: string; testName?: string; testCode?: string; name?: string } & Fields);

/** An order as the laboratory keeps it. No field is certain. */
export interface LabRequest extends Fields {
  _id?: string;
  id?: string;
  /** The reference that people read; orders from outside providers may have only `externalOrderId`. */
  requestNumber?: string;
  externalOrderId?: string;
  patientId?: string;
  patientName?: string;
  patientMrn?: string;
  veltoId?: string;
  patient?: unknown;
  /** False while the laboratory has not found out who it is. */
  patientIdentityResolved?: boolean;
  tests?: OrderedTest[];
  testName?: string;
  testNames?: string[];
  /** "stat", "urgent" or "routine"; without one it is routine. */
  priority?: string;
  /** See `LAB_REQUEST_STATUSES`; without one it is pending. */
  status?: string;
  /** "APPROVED" and "AUTO_APPROVED" are accepted; "NOT_REQUIRED" was raised in the laboratory itself. */
  approvalStatus?: string;
  /** "FHIR_API" came from the health records. */
  source?: string;
  /** The sample could not be used and has to be taken again. */
  specimenRejected?: boolean;
  specimenCondition?: string;
  specimenRejectedAt?: string;
  rejectionReason?: string;
  requestDate?: string;
  orderDate?: string;
  createdAt?: string;
  updatedAt?: string;
  resultDate?: string;
  completedAt?: string;
  /** Set once the result has left the laboratory, whatever `status` says. */
  dispatchedAt?: string;
  dispatchMethod?: string;
  requestingClinicianName?: string;
  requestedBy?: string;
  requestedById?: string;
  doctorId?: string;
  clinicianIdentityResolved?: boolean;
  department?: string;
  departmentName?: string;
  clinicalIndication?: string;
  laboratoryId?: string;
  /** Another laboratory sent it here. */
  referredFromLaboratoryName?: string;
  referredAt?: string;
  hasCriticalResults?: boolean;
}

export interface NewLabRequest {
  patientId: string;
  /** Tests of the catalogue. */
  testIds: string[];
  priority: string;
  clinicalIndication: string;
  laboratoryId: string;
}

/** A sample; its request stands in it whole, or as an identifier. */
export interface LabSample extends Fields {
  _id?: string;
  id?: string;
  barcode?: string;
  request?: string | LabRequest;
  requestId?: string;
  sampleType?: string;
  containerType?: string;
  collectedByName?: string;
  collectionTime?: string;
  collectedAt?: string;
  status?: string;
  notes?: string;
}

export interface SampleCollection {
  barcode: string;
  sampleType: string;
  containerType?: string;
  collectionMethod?: string;
  collectedByName?: string;
  notes?: string;
}

export interface ResultRange {
  low?: number;
  high?: number;
  criticalLow?: number;
  criticalHigh?: number;
}

/** One value that a test gives. */
export interface ResultField extends Fields {
  fieldName?: string;
  label?: string;
  unit?: string;
  referenceRange?: string | ResultRange;
}

/** What is to be found for one test of a request; the laboratory's server makes one for each. */
export interface LabResult extends Fields {
  _id?: string;
  id?: string;
  test?: { testName?: string; testCode?: string; unit?: string; fieldDefinitions?: ResultField[] } & Fields;
  values?: Fields;
  /** When its values were saved. */
  resultedAt?: string;
}

export interface ResultFlags {
  isAbnormal: boolean;
  isCritical: boolean;
  referenceRange?: string;
  unit?: string;
}

export interface ResultValues {
  values: Record<string, string | number>;
  fieldFlags: Record<string, ResultFlags>;
  equipmentId?: string;
  notes?: string;
}

/** Whom one told of a critical result, and who read it back. */
export interface CriticalNotice {
  notifiedTo: string;
  method: string;
  readBackBy?: string;
  notes?: string;
  notifiedAt?: string;
}

/** The results of one order. */
export interface LabReport extends Fields {
  tests?: Fields[];
  hasCritical?: boolean;
}
