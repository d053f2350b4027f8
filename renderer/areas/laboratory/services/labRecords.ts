export interface NewLabRequest {
  patientId: string;
  /** Tests of the catalogue. */
  testIds: string[];
  priority: string;
  clinicalIndication: string;
  laboratoryId: string;
}

export interface SampleCollection {
  barcode: string;
  sampleType: string;
  containerType?: string;
  collectionMethod?: string;
  collectedByName?: string;
  notes?: string;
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
  /** Of what waits for a connection: until it arrives the control of its instrument may have failed, and be good again. */
  resultedAt?: string;
}

/** Whom one told of a critical result, and who read it back. */
export interface CriticalNotice {
  notifiedTo: string;
  method: string;
  readBackBy?: string;
  notes?: string;
  notifiedAt?: string;
}
