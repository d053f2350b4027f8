/*
 * Describes three certificates as data: their fields, the answers they start with and the sentence
 * that certifies something about the patient. The statement is built from the current answers, so
 * the paper reads as a whole sentence even where some are blank. The names in the field lists are
 * the keys by which start, statement and summary reach the values, so a name has to be changed in
 * all of them together. Two of the certificates can also be saved as reports.
 */
import { formatDay } from '#core/kit/dates';
import { medicalReportsService } from '../services/medicalReportsService';
import { type FormValue, fieldsOf, firstText, type MedicalDocument } from './medicalDocument';

/**
 * Gives an empty text for a blank day, which the statements rely on to leave out the words around
 * it.
 */
const day = (value: FormValue | undefined) => formatDay(firstText(value), 'long', '');
/**
 * Joins the parts that have something to say and ends with a full stop. A part that is false or
 * empty leaves no double space behind.
 */
const sentence = (...parts: (string | false)[]) => `${parts.filter(Boolean).join(' ')}.`;

/**
 * Has no save part, so its dialog offers print and PDF but no report to keep.
 */
export const medicalCertificate: MedicalDocument = {
  title: 'Medical Certificate',
  filePrefix: 'Medical_Certificate_',
  // With these answers alone the statement says that the patient was examined today and is unfit
  // for work from today; the "until" part waits for a last day.
  start: ({ today }) => ({ examinationDate: today, unfitFrom: today, unfitFor: 'work' }),
  statement: ({ examinationDate, unfitFor, unfitFrom, unfitUntil }, patientName) =>
    sentence(
      `This is to certify that ${patientName} was examined`,
      day(examinationDate) && `on ${day(examinationDate)}`,
      `and is medically unfit for ${firstText(unfitFor) || 'work'}`,
      day(unfitFrom) && `from ${day(unfitFrom)}`,
      day(unfitUntil) && `until ${day(unfitUntil)}, both days included`,
    ),
  sections: [
    {
      title: 'Certificate',
      fields: fieldsOf(`
        examinationDate day Examined
        unfitFor choice Unfit for: work, school, work and school, sport, duty
        unfitFrom day From
        unfitUntil day Until
        diagnosis text Diagnosis
        reviewDate day Review
        restrictions long Restrictions and advice`),
    },
  ],
};

export const fitnessToTravel: MedicalDocument = {
  title: 'Fitness to Travel',
  filePrefix: 'Fitness_To_Travel_',
  // The other answers start blank, so the statement first reads "and is assessed for travel" and
  // does not claim a fitness that nobody chose.
  start: ({ today }) => ({ examDate: today }),
  // Choices are put in lower case to fit inside the sentence: "Fit to travel" and "Air" become
  // "and is fit to travel by air". The destination keeps its capitals, being a name.
  statement: ({ examDate, fitnessStatus, travelMode, destination }, patientName) =>
    sentence(
      `This is to certify that ${patientName} was examined`,
      day(examDate) && `on ${day(examDate)}`,
      `and is ${firstText(fitnessStatus).toLowerCase() || 'assessed for travel'}`,
      firstText(travelMode) && `by ${firstText(travelMode).toLowerCase()}`,
      firstText(destination) && `to ${firstText(destination)}`,
    ),
  sections: [
    {
      title: 'Assessment',
      fields: fieldsOf(`
        examDate day Examined
        fitnessStatus choice Fitness: Fit to travel, Fit to travel with conditions, Not fit to travel
        travelMode choice Travels by: Air, Sea, Road
        destination text Destination
        travelDate day Travels on
        returnDate day Returns on`),
    },
    {
      title: 'Medical details',
      fields: fieldsOf(`
        diagnosis text Diagnosis
        currentMedications long Current medications
        conditions long Conditions for travel
        medicalEscortRequired check Medical escort required
        specialEquipment text Special equipment
        validUntil day Valid until`),
    },
  ],
  save: {
    create: medicalReportsService.createFitnessToTravel,
    title: (_, patientName) => `Fitness to Travel — ${patientName}`,
    // One line for the list of reports, such as "Fit to travel · Air · Brisbane"; blank answers
    // drop out together with their dots.
    summary: ({ fitnessStatus, travelMode, destination, travelDate }) =>
      [firstText(fitnessStatus), firstText(travelMode), firstText(destination), day(travelDate)]
        .filter(Boolean)
        .join(' · '),
  },
};

export const nextOfKinCertificate: MedicalDocument = {
  title: 'Next of Kin Certificate',
  filePrefix: 'Next_Of_Kin_',
  start: ({ today }) => ({ certDate: today }),
  // The date part carries its own comma, so that it closes the inserted phrase about the records.
  // Without a name the sentence points to "the person named below", and without a relationship the
  // brackets go too.
  statement: ({ certDate, nokFullName, relationship }, patientName) =>
    sentence(
      `This is to certify that, by the records of this facility`,
      day(certDate) && `on ${day(certDate)},`,
      `${firstText(nokFullName) || 'the person named below'} is the next of kin`,
      firstText(relationship) && `(${firstText(relationship).toLowerCase()})`,
      `of ${patientName}`,
    ),
  sections: [
    {
      title: 'Next of kin',
      fields: fieldsOf(`
        certDate day Certificate date
        nokFullName text Full name
        nokDob day Date of birth
        nokGender choice Gender: Female, Male, Other
        nokNationalId text National ID
        nokAddress text Address
        nokPhone text Phone
        relationship choice Relationship: Spouse, Mother, Father, Daughter, Son, Sister, Brother, Grandparent, Guardian, Friend, Other`),
    },
    {
      title: 'Verification',
      fields: fieldsOf(`
        purpose text Purpose
        verificationMethod choice Verified by: Identity document, Patient's own statement, Witness, Court order
        witnessName text Witness
        witnessId text Witness ID`),
    },
  ],
  save: {
    create: medicalReportsService.createNextOfKin,
    title: (_, patientName) => `Next of Kin Certificate — ${patientName}`,
    // Empty as long as no name is given, whatever the relationship. With a name and no
    // relationship it says so in the brackets.
    summary: ({ nokFullName, relationship }) =>
      firstText(nokFullName) &&
      `NOK: ${firstText(nokFullName)} (${firstText(relationship) || 'relationship not specified'})`,
  },
};
