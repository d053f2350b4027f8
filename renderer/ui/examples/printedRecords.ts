/*
 * Holds one made-up record for each kind of printable document, keyed so that a kind without an
 * entry is a type error. The records themselves are typed as plain objects, so a misspelt field
 * inside one is not caught here. Two lists are generated: the first two vaccines share a date and
 * the other three a later one, with batches B-4100 to B-4104. The bill has 32 lines, of which each
 * fourth, from the first on, is a blood count: 8 × 45.5 + 24 × 120 = 3244, less 500 paid leaves
 * 2744.
 */
import type { PrintableDocumentKind } from '#ui/print/printableDocuments';

/**
 * One object shared by all five records, so a change to it shows in each document. The
 * certificates and the vaccination card carry it inside `content`, while the bill has no `content`
 * and carries it at the top of the record, beside its patient and items.
 */
const facility = { name: 'Riverside General Hospital' };
/**
 * Without a zone suffix a date with a time is read as local time, so it names the same hour
 * wherever the example runs. Only the birth and death certificates carry it; the other three
 * records leave the field out.
 */
const generatedAt = '2026-02-03T10:20:00';

/** Records as the server's document generator gives them. */
export const printedRecords: Record<PrintableDocumentKind, { title: string; record: object }> = {
  birth_certificate: {
    title: 'Birth Certificate',
    record: {
      documentNumber: 'BC-2026-00417',
      generatedAt,
      content: {
        facility,
        registrationNumber: 'REG-2026-1183',
        registrationDate: '2026-02-03',
        child: {
          firstName: 'Ana',
          lastName: 'Kila',
          gender: 'female',
          dateOfBirth: '2026-01-31T09:05:00',
          placeOfBirth: 'Labour Ward',
          birthWeightGrams: 3250,
          apgarScore1min: 8,
          apgarScore5min: 9,
          mrn: 'MRN-448120',
        },
        mother: { firstName: 'Rose', lastName: 'Kila', mrn: 'MRN-100382' },
        fatherName: 'Benjamin Oala',
        delivery: { deliveryMode: 'caesarean_emergency' },
        birthOutcome: 'live_birth',
        attendingClinician: 'Dr Daniel Wari',
      },
    },
  },
  stillbirth_certificate: {
    title: 'Stillbirth Certificate',
    record: {
      documentNumber: 'SB-2026-0007',
      content: {
        facility,
        registrationDate: '2026-02-12',
        infant: { infantGender: 'male', dateOfDelivery: '2026-02-11', birthWeight: 1200 },
        mother: { name: 'Miriam Aihi' },
        gestationalAgeWeeks: 31,
        classification: 'fresh',
        deliveryMode: 'vaginal',
        causeOfStillbirth: 'Placental abruption',
        attendingClinician: 'Dr Daniel Wari',
      },
    },
  },
  death_certificate: {
    title: 'Medical Certificate of Cause of Death',
    record: {
      documentNumber: 'DC-2026-0091',
      generatedAt,
      content: {
        facility,
        deceased: {
          name: 'Samuel Namaliu',
          gender: 'male',
          dateOfBirth: '1950-06-10',
          address: '12 Ela Beach Road, Port Moresby',
          nationality: 'Papua New Guinean',
          maritalStatus: 'widowed',
        },
        dateOfDeath: '2026-02-02',
        timeOfDeath: '04:12',
        placeOfDeath: 'Medical Ward 2',
        causeOfDeath: 'Septic shock → Community-acquired pneumonia → COPD | Contributing: Type 2 diabetes',
        causeOfDeathIcdCode: 'A41.9',
        mannerOfDeath: 'natural',
        nextOfKin: [{ name: 'Grace Namaliu', relation: 'daughter', phone: '+675 7012 3344' }],
        certifyingPhysician: 'Dr Daniel Wari',
        witnessName: 'Ruth Aihi',
        witnessDesignation: 'Charge nurse',
      },
    },
  },
  vaccination_card: {
    title: 'Vaccination Card',
    record: {
      documentNumber: 'VC-2026-0311',
      content: {
        facility,
        child: { name: 'Ana Kila', gender: 'female', dateOfBirth: '2026-01-31', bloodGroup: 'O+' },
        guardian: 'Rose Kila',
        immunizations: ['BCG', 'Hepatitis B, at birth', 'Pentavalent', 'Oral polio', 'Pneumococcal'].map(
          (vaccine, place) => ({
            vaccine,
            dose: 1,
            dateGiven: place < 2 ? '2026-02-01' : '2026-03-14',
            nextDueDate: '2026-04-11',
            administeredBy: { name: 'Ruth Aihi', role: 'Senior Nurse' },
            batchNumber: `B-${4100 + place}`,
          }),
        ),
      },
    },
  },
  medical_bill: {
    title: 'Patient Medical Bill',
    record: {
      facility,
      invoiceNumber: 'INV-2026-00881',
      invoiceDate: '2026-03-02',
      currency: 'PGK',
      patient: { name: 'Samuel Namaliu', veltoId: 'VLT-100-22', dateOfBirth: '1950-06-10' },
      ward: 'Medical Ward 2',
      admissionDate: '2026-02-20',
      amountPaid: 500,
      // Long enough to go on over a second sheet.
      items: Array.from({ length: 32 }, (_, day) => ({
        description: day % 4 ? `Bed and nursing care, day ${day + 1}` : 'Full blood count with film',
        quantity: 1,
        unitPrice: day % 4 ? 120 : 45.5,
      })),
    },
  },
};
