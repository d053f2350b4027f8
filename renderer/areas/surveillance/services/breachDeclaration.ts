/*
 * Reads breach records by a table of fields, each with the names under which the server may send
 * it. BreachDeclaration is derived from that reader, so a field is added or renamed in the table
 * alone and the type follows.
 */
import { asText, type Fields } from '#core/kit/answers';
import { code, number, person, type RecordBy, recordReader, text } from '#core/kit/records';

/** What was declared of data that got into the wrong hands. */
export const breachDeclarationOf = recordReader(
  'breach',
  {
    reference: text('reference', 'referenceNumber', 'code'),
    breachType: text('breachType', 'type'),
    severity: code('severity'),
    discoveredAt: text('discoveredAt'),
    facility: text('facility', 'facilityName'),
    // Anything but a list becomes an empty one, and entries without text are dropped, so a caller
    // can go through the result without asking first.
    dataCategories: (breach: Fields) =>
      Array.isArray(breach.dataCategories) ? breach.dataCategories.map(asText).filter(Boolean) : [],
    affectedRecords: number('affectedRecords'),
    recordsType: text('recordsType'),
    dataSensitivityLevel: text('dataSensitivityLevel'),
    scopeDescription: text('scopeDescription'),
    incidentDescription: text('incidentDescription'),
    containmentStatus: text('containmentStatus', 'status'),
    actionInitiatedDate: text('actionInitiatedDate'),
    actionsTaken: text('actionsTaken'),
    declaredBy: person('declaredByName', 'declaredBy', 'createdByName', 'createdBy'),
    createdAt: text('createdAt'),
  },
  'breaches',
);
export type BreachDeclaration = RecordBy<typeof breachDeclarationOf>;
