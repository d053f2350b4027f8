/*
 * Produces scanned papers together with the draft that a text recognition would have made of them.
 * RecognisedForm does both at once: each line written on the paper also becomes a field with its
 * page, box and confidence, so the two cannot drift apart. The letters call begin() for a
 * template, write() for its fields, and done() at the end to turn all of it into files and a
 * draft. sampleScans picks the patients and wraps each letter in a make function, so that no PDF
 * is drawn until somebody asks for it.
 */
import type {
  ExtractedImage,
  ReviewDraft,
  TemplateInstance,
} from '#areas/patients/services/documentReviewRecord';
import { type Sample, sampleId } from '../kit/sample';
import { chestXray, ScannedForm, toPng, type Written } from './paper';
import type { Patient } from './patients';

export interface RecognisedDocument {
  draft: ReviewDraft;
  pageCount: number;
  files: { key: string; name: string; type: string; bytes: Buffer }[];
}

/** What the recognition made of a text, where that is not what stands there. */
interface Misread {
  read?: string;
  sure?: number;
  wide?: boolean;
}

/** Fills in a form and notes at once what the recognition reads from it. */
class RecognisedForm {
  readonly instances: TemplateInstance[] = [];
  readonly images: ExtractedImage[] = [];
  readonly info: NonNullable<ReviewDraft['additionalInfo']> = [];

  constructor(
    readonly key: string,
    readonly paper: ScannedForm,
  ) {}

  begin(templateCode: string, title?: string): void {
    if (title) this.paper.section(title);
    // The number counts the instances of the whole document, not those of one template, which
    // keeps ids distinct when a template comes twice. The underscore is a word character and
    // stays: a discharge summary begun second gets 'clinical_form-discharge_summary-2'.
    const instanceId = `${templateCode.toLowerCase().replace(/\W/g, '-')}-${this.instances.length + 1}`;
    this.instances.push({ instanceId, templateCode, included: true, fields: [] });
  }

  write(code: string, label: string, value: string, { read = value, sure = 0.97, wide }: Misread = {}): void {
    const { box, page } = this.paper.write(label, value, wide);
    // The value is what was read and the snippet what really stands on the paper, so a misreading
    // shows as a difference between the two.
    const field = { code, value: read, confidence: sure, snippet: value, page, box };
    // Fields go to the instance begun last, so begin() must have been called before; otherwise
    // this throws.
    this.instances.at(-1)!.fields.push(field);
  }

  /**
   * For text that belongs to no template: it is kept with its page, but without a code, a
   * confidence or a box.
   */
  remark(label: string, text: string): void {
    const { page }: Written = this.paper.write(label, text, true);
    this.info.push({ label, snippet: text, page });
  }

  done(category: string): RecognisedDocument {
    // Read once for both the result and the list of pages, so all the writing must be finished
    // before done() is called.
    const { pageCount } = this.paper;
    const xray = { key: `${this.key}-xray.png`, name: 'Chest X-ray.png', type: 'image/png' };
    // However many images were noted, one X-ray file is made. Its key has to equal the s3Key that
    // the letter gave its image.
    const pictures = this.images.length > 0 ? [{ ...xray, bytes: toPng(chestXray()) }] : [];
    const scan = { key: `${this.key}.pdf`, name: 'Scan.pdf', type: 'application/pdf' };
    return {
      pageCount,
      files: [{ ...scan, bytes: this.paper.toPdf() }, ...pictures],
      draft: {
        documentCategory: category,
        instances: this.instances,
        extractedImages: this.images,
        pages: Array.from({ length: pageCount }, (_, index) => ({ page: index + 1 })),
        additionalInfo: this.info,
      },
    };
  }
}

/**
 * Turns '1985-03-07' into '07/03/1985', the way dates are written on these papers; a time after
 * the date is cut off.
 */
const day = (iso: string) => iso.slice(0, 10).split('-').reverse().join('/');

export interface PersonOnPaper {
  firstName: string;
  lastName: string;
  dateOfBirth: string;
  gender: string;
  village?: unknown;
  phoneNumber?: unknown;
  nationalId?: unknown;
}

/** A hospital stay elsewhere, on two pages and with an X-ray. */
export function dischargeSummary(key: string, person: PersonOnPaper, days: (offset: number) => string) {
  const form = new RecognisedForm(key, new ScannedForm('GOROKA BASE HOSPITAL'));
  const { paper } = form;
  paper.title('Discharge summary');
  form.begin('PATIENT_DETAILS', 'Patient');
  // The paper shows the surname in capitals, while the reading has it as on record.
  form.write('lastName', 'Surname', person.lastName.toUpperCase(), { read: person.lastName });
  form.write('firstName', 'Given names', person.firstName);
  form.write('dateOfBirth', 'Date of birth', day(person.dateOfBirth), { sure: 0.93 });
  form.write('gender', 'Sex', person.gender.slice(0, 1).toUpperCase());
  form.write('phoneNumber', 'Telephone', String(person.phoneNumber ?? '71234567'), { sure: 0.88 });
  form.write('village', 'Village', 'Hanuabada', { sure: 0.91 });
  form.begin('CLINICAL_FORM:DISCHARGE_SUMMARY', 'Stay');
  form.write('admittedOn', 'Date of admission', day(days(-23)));
  // The first two characters, the day, are replaced by '3l' with a letter l: '12/05/2024' is read
  // as '3l/05/2024', which is no date, and the low confidence goes with it.
  form.write('dischargedOn', 'Date of discharge', day(days(-17)), {
    read: day(days(-17)).replace(/^../, '3l'),
    sure: 0.48,
  });
  form.write('diagnosis', 'Diagnosis', 'Pneumonia, right lower lobe', { wide: true });
  form.write(
    'course',
    'Course',
    'Treated with IV ceftriaxone for three days, then oral amoxicillin. Fever settled on the second day. Walking without oxygen since day four.',
    { wide: true, sure: 0.86 },
  );
  form.begin('VITALS', 'On discharge');
  form.write('recordedAt', 'Measured', `${day(days(-17))} 08.30`);
  // Values stay as the paper has them, with decimal comma and unit, although the template for
  // vital signs calls this field a number.
  form.write('temperature', 'Temperature', '36,8 C');
  form.write('systolic', 'Blood pressure, upper', '124', { read: '1Z4', sure: 0.41 });
  form.write('diastolic', 'Blood pressure, lower', '78');
  form.write('heartRate', 'Pulse', '84 /min');
  form.write('oxygenSaturation', 'Saturation', '97 %');
  form.write('onOxygen', 'Oxygen', 'room air');
  form.write('weight', 'Weight', '63,5 kg', { sure: 0.71 });
  // What follows lands on the second page. The image below states page 2 as a fixed number, so
  // moving this call or adding another page means changing that too.
  paper.turnPage();
  form.begin('ALLERGY', 'Allergies');
  form.write('allergen', 'Substance', 'Penicillin');
  form.write('reaction', 'Reaction', 'Rash on both arms');
  form.write('severity', 'Severity', 'moderate');
  form.write('type', 'Kind', 'drug', { sure: 0.66 });
  form.begin('CONDITION', 'Other conditions');
  form.write('condition', 'Condition', 'Essential hypertension');
  form.write('diagnosedOn', 'Known since', '2019', { sure: 0.8 });
  form.images.push({
    imageId: 'xray',
    page: 2,
    s3Key: `${key}-xray.png`,
    suggestedCategory: 'pacs_radiology_report',
    takenAt: day(days(-22)),
  });
  paper.section('X-ray');
  paper.picture(chestXray(), `Chest, PA, ${day(days(-22))}`);
  paper.section('Remarks');
  form.remark('Visitors', 'The brother, J. Kila, brings the patient to the review.');
  paper.sign('Dr P. Waim');
  return form.done('discharge_summary');
}

/** A letter about somebody who may be registered already. */
export function referralLetter(key: string, person: PersonOnPaper, days: (offset: number) => string) {
  const form = new RecognisedForm(key, new ScannedForm('KEREMA RURAL HEALTH CENTRE'));
  form.paper.title('Referral letter');
  form.begin('PATIENT_DETAILS', 'Patient');
  form.write('firstName', 'First name', person.firstName);
  form.write('lastName', 'Last name', person.lastName, { sure: 0.9 });
  form.write('dateOfBirth', 'Born', day(person.dateOfBirth));
  form.write('gender', 'Sex', person.gender);
  // Telephone and village are fixed texts, so they can differ from the record even though name and
  // date of birth are the person's own.
  form.write('phoneNumber', 'Phone', '7345 1290');
  form.write('village', 'Village', 'Kerema', { sure: 0.69 });
  form.begin('CONDITION', 'Reason for referral');
  form.write('condition', 'Diagnosis', 'Inguinal hernia', { wide: true });
  form.write('notes', 'Findings', 'Reducible swelling on the left, painful when lifting. No fever.', {
    wide: true,
  });
  form.begin('ALLERGY', 'Allergies');
  form.write('allergen', 'Allergies', 'NKDA');
  form.begin('VITALS', 'Examination');
  form.write('recordedAt', 'Examined', day(days(-4)), { sure: 0.94 });
  form.write('systolic', 'Systolic', '132');
  form.write('diastolic', 'Diastolic', '84');
  form.write('heartRate', 'Pulse', '76');
  form.paper.sign('Sr M. Toua, nursing officer');
  return form.done('referral_letter');
}

/** A clinic's letter whose patient is not quite the one on record. */
function oncologyLetter(key: string, person: PersonOnPaper, days: (offset: number) => string) {
  const form = new RecognisedForm(key, new ScannedForm('ANGAU CANCER CLINIC, LAE'));
  // Same day and month, ten years earlier: '1985-03-07' becomes '1975-03-07'. With the name
  // unchanged, the date of birth is what does not fit the record.
  const otherBirth = `${Number(person.dateOfBirth.slice(0, 4)) - 10}${person.dateOfBirth.slice(4, 10)}`;
  form.paper.title('Clinic letter');
  form.begin('PATIENT_DETAILS', 'Patient');
  form.write('firstName', 'First name', person.firstName);
  form.write('lastName', 'Last name', person.lastName);
  form.write('dateOfBirth', 'Date of birth', day(otherBirth), { sure: 0.62 });
  form.write('gender', 'Sex', person.gender);
  form.begin('CANCER_REGISTRATION', 'Tumour');
  form.write('site', 'Primary site', 'Breast, left');
  form.write('stage', 'Stage', 'Stage 2', { sure: 0.7 });
  form.write('diagnosedOn', 'Diagnosed', day(days(-410)));
  form.write('treatment', 'Treatment', 'surgery, chemotherapy');
  form.paper.sign('Dr H. Temu');
  return form.done('previous_medical_record');
}

export interface SampleScan {
  _id: string;
  fileName: string;
  patient?: Patient;
  /** Who reviews it; anybody at the desk when left out. */
  reviewer?: string;
  make: () => RecognisedDocument;
}

/** The papers that wait for review in the sample hospital. */
export function sampleScans(sample: Sample): SampleScan[] {
  // Dates of birth are compared as text, which works because the year comes first: '1999-12-31'
  // sorts before '2000', '2000-01-01' after it.
  const people = sample
    .rows<Patient>('ehr/patients')
    .filter(each => !each.isDeceased && each.patientType === 'adult' && each.dateOfBirth < '2000');
  const [first, known] = people;
  const third = people.find(each => each.gender === 'female' && each !== first && each !== known);
  // The three papers need three different people; if one cannot be found there are no scans at
  // all.
  if (!first || !known || !third) return [];
  const days = (offset: number) => sample.day(offset);
  // Without an account named 'admin' this is undefined, and the clinic letter is then open to
  // anybody at the desk.
  const admin = sample.rows('ehr/accounts').find(each => each.username === 'admin')?._id;
  const scan = (name: string) => ({ _id: sampleId('scan', name), key: `document-scan/sample-${name}` });
  const [discharge, referral, oncology] = [scan('discharge'), scan('referral'), scan('oncology')];
  return [
    {
      _id: discharge._id,
      fileName: `Discharge summary ${first.lastName}.pdf`,
      patient: first,
      make: () => dischargeSummary(discharge.key, first, days),
    },
    {
      _id: referral._id,
      fileName: 'Referral letter Kerema.pdf',
      // The scan itself names no patient, though the letter carries the details of one who is on
      // record.
      make: () => referralLetter(referral.key, known, days),
    },
    {
      _id: oncology._id,
      fileName: `Clinic letter ${third.lastName}.pdf`,
      patient: third,
      reviewer: admin,
      make: () => oncologyLetter(oncology.key, third, days),
    },
  ];
}
