import { asNumber, asText, type Fields, firstOf } from '#core/kit/answers';
import { timeNow } from '#core/kit/dates';
import { inCapitals } from '#core/kit/words';
import {
  BLANK,
  escapePrintText,
  facilityOf,
  formatPrintDate,
  nameFromParts,
  type PrintableDocumentOptions,
  partOf,
  printedMoment,
  printFieldRow,
  printPage,
  raised,
  rowIfGiven,
  section,
  signatures,
  spaced,
  twoColumns,
} from './printParts';

const SIGNING = ['Attending Clinician / Midwife', 'Registrar / Authorized Officer'];

/** "3250g (3.25 kg)". */
function birthWeight(child: Fields): string {
  const grams = asNumber(firstOf(child.birthWeightGrams, child.birthWeight));
  return grams ? `${Math.round(grams)}g (${(grams / 1000).toFixed(2)} kg)` : BLANK;
}

const motherName = (mother: Fields): string =>
  nameFromParts(mother.firstName, mother.lastName) || asText(mother.name);

const clinicianOf = (content: Fields, { clinicianName }: PrintableDocumentOptions) =>
  firstOf(clinicianName, content.attendingClinicianName, content.attendingClinician);

const numberOf = (record: Fields, content: Fields) =>
  firstOf(content.registrationNumber, record.documentNumber);

const head = (facility: string, title: string, number: unknown, badge = ''): string =>
  `<header><p class="facility">${facility}</p><h1>${title}</h1>${badge && `<span class="badge">${badge}</span>`}` +
  `<p>Registration No: <b>${escapePrintText(number)}</b></p></header>`;

export function birthCertificateHtml(
  record: Fields,
  content: Fields,
  options: PrintableDocumentOptions,
): string {
  const [child, mother, delivery] = ['child', 'mother', 'delivery'].map(name => partOf(content, name)) as [
    Fields,
    Fields,
    Fields,
  ];
  const facility = escapePrintText(facilityOf(content));
  const number = numberOf(record, content);
  const issued = escapePrintText(formatPrintDate(firstOf(record.generatedAt, timeNow())));
  const multiple = (delivery.isMultipleBirth ?? content.isMultipleBirth) === true;
  const born = printedMoment(child.dateOfBirth);
  const order = firstOf(delivery.birthOrderInSet, content.birthOrderInSet);
  return printPage(
    head(facility, 'Birth Certificate', number) +
      section(
        'Child Information',
        twoColumns(
          printFieldRow('Full Name', nameFromParts(child.firstName, child.lastName)) +
            printFieldRow('Gender', raised(child.gender)) +
            printFieldRow('Date of Birth', born.day) +
            printFieldRow('Time of Birth', born.time) +
            printFieldRow('Place of Birth', firstOf(child.placeOfBirth, content.placeOfBirth)),
          printFieldRow('Birth Weight', birthWeight(child)) +
            printFieldRow('APGAR 1 min', firstOf(child.apgarScore1min, child.apgarScore1)) +
            printFieldRow('APGAR 5 min', firstOf(child.apgarScore5min, child.apgarScore5)) +
            rowIfGiven('MRN', child.mrn),
        ),
      ) +
      section(
        'Mother Information',
        twoColumns(
          printFieldRow('Full Name', motherName(mother)) + rowIfGiven('MRN', mother.mrn),
          printFieldRow("Father's Name", content.fatherName),
        ),
      ) +
      section(
        'Delivery Information',
        twoColumns(
          printFieldRow('Delivery Mode', raised(spaced(delivery.deliveryMode))) +
            printFieldRow('Birth Outcome', inCapitals(firstOf(delivery.birthOutcome, content.birthOutcome))),
          printFieldRow('Multiple Birth', multiple ? 'Yes' : 'No') +
            (multiple ? printFieldRow('Birth Order', order) : ''),
        ),
      ) +
      section(
        'Certification',
        twoColumns(
          printFieldRow('Clinician', clinicianOf(content, options)) +
            printFieldRow('Facility', facilityOf(content)),
          printFieldRow('Registered', formatPrintDate(content.registrationDate)) +
            `<div class="row"><span>Issued</span><b>${issued}</b></div>`,
        ),
      ) +
      signatures(...SIGNING) +
      `<footer>Official document — ${facility} | Doc No: ${escapePrintText(firstOf(record.documentNumber, number))} | ${issued}</footer>`,
    { watermark: 'OFFICIAL' },
  );
}

export function stillbirthCertificateHtml(
  record: Fields,
  content: Fields,
  options: PrintableDocumentOptions,
): string {
  const infant = partOf(content, 'child', 'infant');
  const mother = partOf(content, 'mother');
  const delivery = partOf(content, 'delivery');
  const facility = escapePrintText(facilityOf(content));
  const number = numberOf(record, content);
  const name = nameFromParts(
    firstOf(infant.firstName, infant.infantFirstName),
    firstOf(infant.lastName, infant.infantLastName),
  );
  const weeks = asNumber(firstOf(infant.gestationalAgeWeeks, content.gestationalAgeWeeks));
  const cause = [
    infant.causeOfDeath,
    content.causeOfDeath,
    infant.causeOfStillbirth,
    content.causeOfStillbirth,
  ];
  return printPage(
    head(facility, 'Stillbirth Certificate', number, 'STILLBIRTH') +
      section(
        'Infant Information',
        twoColumns(
          printFieldRow('Name', name || 'Not Named') +
            printFieldRow('Gender', firstOf(infant.gender, infant.infantGender)) +
            printFieldRow(
              'Date of Delivery',
              formatPrintDate(firstOf(infant.dateOfDelivery, infant.dateOfBirth, content.dateOfDelivery)),
            ),
          printFieldRow('Birth Weight', birthWeight(infant)) +
            printFieldRow('Gestational Age', weeks ? `${weeks} weeks` : BLANK) +
            printFieldRow('Classification', raised(firstOf(infant.classification, content.classification))),
        ),
      ) +
      section(
        'Mother Information',
        printFieldRow('Full Name', motherName(mother)) + rowIfGiven('MRN', mother.mrn),
      ) +
      section(
        'Delivery Details',
        printFieldRow('Delivery Mode', firstOf(delivery.deliveryMode, content.deliveryMode)) +
          printFieldRow('Cause', firstOf(...cause)),
      ) +
      section(
        'Certification',
        twoColumns(
          printFieldRow('Clinician', clinicianOf(content, options)),
          printFieldRow('Facility', facilityOf(content)),
        ) + printFieldRow('Registration Date', formatPrintDate(content.registrationDate)),
      ) +
      signatures(...SIGNING) +
      `<footer>Official document — ${facility} | Doc No: ${escapePrintText(firstOf(record.documentNumber, number))}</footer>`,
    { watermark: 'OFFICIAL' },
  );
}
