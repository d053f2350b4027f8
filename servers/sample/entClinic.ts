/*
 * Makes the ear, nose and throat sample rows: hearing tests, middle-ear tests and examinations.
 * Each generator takes its own dice by name and walks the same list of active enrolments. A
 * patient's place in that list decides by remainder who gets a record, and the dice fill in the
 * rest. The enrolment rows must therefore be in the sample before a generator runs. Several exam
 * findings are drawn from the catalogue's codes, while the others are written out as plain text in
 * the generator.
 */
import { AUDIOGRAM_FREQUENCIES } from '#core/clinical/hearing';
import { type Dice, type Sample, sampleId } from '../kit/sample';
import type { StoredEnrolment } from '../shared/enrolments';
import type { EarsThresholds, EarThresholds, MiddleEar } from '../shared/hearing';
import { departmentNamed } from './places';

/**
 * The two kinds of test share these fields. An exam stands apart because it is dated by examinedOn
 * instead of testedOn.
 */
interface Test {
  _id: string;
  enrolmentId: string;
  patientId: string;
  testedOn: string;
  createdAt: string;
}
export interface StoredAudiogram extends Test {
  thresholds: EarsThresholds;
  masked: boolean;
  notes?: string;
}
export interface StoredTympanogram extends Test {
  ears: Partial<Record<'right' | 'left', MiddleEar>>;
}
/**
 * Findings are typed as a bare object, so the compiler does not check their codes against
 * ENT_CATALOGUE. Whoever renames a code there must also look through entExams by hand.
 */
export interface StoredExam {
  _id: string;
  enrolmentId: string;
  patientId: string;
  examinedOn: string;
  createdAt: string;
  findings: object;
  diagnosis?: string;
  notes?: string;
}

/**
 * The value is the code that goes into a finding and the label is the wording beside it. They may
 * differ: 'otitis_externa' reads 'inflamed'.
 */
const option = (value: string, label: string) => ({ value, label });

/** What the clinic can find, by field. */
export const ENT_CATALOGUE = {
  ear: {
    tm: [
      option('intact', 'intact'),
      option('perforation', 'perforation'),
      option('effusion', 'effusion'),
      option('retraction', 'retraction'),
      option('grommet', 'grommet in place'),
      option('cholesteatoma', 'cholesteatoma'),
      option('not_visualised', 'not seen'),
    ],
    perforationSite: [
      option('central', 'central'),
      option('marginal', 'marginal'),
      option('attic', 'attic'),
      option('subtotal', 'subtotal'),
    ],
    canal: [
      option('clear', 'clear'),
      option('wax', 'wax'),
      option('discharge', 'discharge'),
      option('otitis_externa', 'inflamed'),
      option('foreign_body', 'foreign body'),
    ],
  },
  nose: {
    septum: [
      option('midline', 'in the middle'),
      option('deviated_left', 'deviated left'),
      option('deviated_right', 'deviated right'),
      option('perforated', 'perforated'),
    ],
    turbinates: [option('normal', 'normal'), option('enlarged', 'enlarged'), option('pale', 'pale, swollen')],
    polyps: [
      option('none', 'none'),
      option('grade_1', 'grade 1'),
      option('grade_2', 'grade 2'),
      option('grade_3', 'grade 3'),
    ],
    discharge: [
      option('none', 'none'),
      option('clear', 'clear'),
      option('purulent', 'purulent'),
      option('blood', 'blood'),
    ],
  },
  throat: {
    tonsils: [
      option('absent', 'absent'),
      ...['0', '1', '2', '3', '4'].map(grade => option(grade, `grade ${grade}`)),
    ],
    pharynx: [option('normal', 'normal'), option('inflamed', 'inflamed'), option('lesion', 'lesion')],
    larynx: [
      option('not_seen', 'not seen'),
      option('normal', 'normal'),
      option('lesion', 'lesion'),
      option('cord_palsy', 'vocal-cord palsy'),
    ],
  },
  neck: {
    nodeLevels: ['I', 'II', 'III', 'IV', 'V', 'VI'].map(level => option(level, `Level ${level}`)),
    thyroid: [
      option('normal', 'normal'),
      option('nodule', 'nodule'),
      option('diffuse_goitre', 'diffuse goitre'),
    ],
  },
};

/**
 * Filtering keeps the order of the rows, so the same enrolment has the same index in all three
 * generators as long as the rows stay as they are. An enrolment that stops being active moves
 * everyone after it up one place, which changes who is tested and the ids built from the index.
 */
const patientsOf = (sample: Sample): StoredEnrolment[] => {
  const { _id } = departmentNamed('Ear, Nose & Throat');
  return sample
    .rows<StoredEnrolment>('ehr/department-enrolments')
    .filter(each => each.departmentId === _id && each.status === 'active');
};

/**
 * Rounds to the nearest step of five first and limits afterwards. 34.5 becomes 35, and 118 becomes
 * 120 and then 115. Both limits are multiples of five, so a limited value still lies on the grid.
 */
const five = (value: number) => Math.max(-10, Math.min(115, Math.round(value / 5) * 5));

/** An ear whose loss lies in the middle ear hears well through the bone. */
function earOf(dice: Dice, loss: number, isConductive: boolean): EarThresholds {
  // Loss grows slightly with pitch: 8000 Hz adds 5, 500 Hz only about 0.3. With a loss of 30 and a
  // draw of 2, 4000 Hz gives 30 + 2 + 2.5 = 34.5, stored as 35.
  const air = AUDIOGRAM_FREQUENCIES.map(
    hertz => [hertz, five(loss + dice.int(-6, 6) + hertz / 1600)] as const,
  );
  // Bone values exist only from 500 to 4000 Hz, both ends included. Readers must expect air
  // frequencies that have no bone value.
  const tested = air.filter(([hertz]) => hertz >= 500 && hertz <= 4000);
  // In a conductive ear the bone level ignores the loss and comes out as 5, 10 or 15. Otherwise it
  // follows the air level less at most 5: air 35 with a draw of 3 gives 32, stored as 30.
  return {
    air: Object.fromEntries(air),
    bone: Object.fromEntries(
      tested.map(([hertz, level]) => [
        hertz,
        isConductive ? five(dice.int(5, 14)) : five(level - dice.int(0, 5)),
      ]),
    ),
  };
}

/**
 * Leaves out indexes 4, 9, 14 and so on. Both kinds of test ask here, so whoever lacks an
 * audiogram for this reason lacks a tympanogram too.
 */
const isTested = (index: number) => index % 5 !== 4;

export function audiograms(sample: Sample): StoredAudiogram[] {
  const dice = sample.dice('audiograms');
  return patientsOf(sample).flatMap((enrolment, index) => {
    if (!isTested(index)) return [];
    // One or two tests per patient. The place in the list is part of the id, because two rows of
    // one patient would otherwise share it.
    return [0, 1].slice(0, dice.int(1, 2)).map(back => {
      // The first test is 4 to 90 days old and the second 154 to 240, so the newer one comes
      // first.
      const days = dice.int(4, 90) + back * 150;
      // Drawn anew for each test, so two audiograms of one patient do not show a course over time.
      // The left ear starts from the same loss or from 25 more.
      const right = dice.pick([8, 10, 12, 30, 45, 60]);
      return {
        _id: sampleId('audiogram', `${index} ${back}`),
        enrolmentId: enrolment._id,
        patientId: enrolment.patientId,
        testedOn: sample.day(-days),
        createdAt: sample.time(-days, 10),
        thresholds: {
          right: earOf(dice, right, dice.chance(0.3)),
          left: earOf(dice, dice.chance(0.3) ? right + 25 : right, dice.chance(0.5)),
        },
        masked: dice.chance(0.4),
      };
    });
  });
}

export function tympanograms(sample: Sample): StoredTympanogram[] {
  const dice = sample.dice('tympanograms');
  // A flat curve has no peak, so it carries neither pressure nor compliance. Whole draws divided
  // by ten keep the other figures to one decimal.
  const ear = (): MiddleEar =>
    dice.chance(0.3)
      ? { flat: true, ecv: 0.9 }
      : {
          peakPressure: dice.pick([-180, -20, -10, 0, 10]),
          peakCompliance: dice.int(4, 12) / 10,
          ecv: dice.int(7, 14) / 10,
        };
  return patientsOf(sample).flatMap((enrolment, index) => {
    if (!isTested(index) || dice.chance(0.3)) return [];
    const days = dice.int(4, 90);
    return {
      _id: sampleId('tympanogram', index),
      enrolmentId: enrolment._id,
      patientId: enrolment.patientId,
      testedOn: sample.day(-days),
      createdAt: sample.time(-days, 10, 20),
      ears: { right: ear(), left: ear() },
    };
  });
}

const DIAGNOSES = [
  'Allergic rhinitis',
  'Chronic otitis media',
  'Recurrent tonsillitis',
  'Glue ear',
  'Deviated septum',
];

export function entExams(sample: Sample): StoredExam[] {
  const dice = sample.dice('ent exams');
  // Picks from whatever the catalogue list holds, so a code added to a list used here can turn up
  // in the samples.
  const code = (list: readonly { value: string }[]) => dice.pick(list.map(({ value }) => value));
  return patientsOf(sample).flatMap((enrolment, index) => {
    // Another rhythm than isTested: index 4 has an exam but no hearing test, index 5 the reverse.
    if (index % 6 === 5) return [];
    return [0, 1].slice(0, dice.int(1, 2)).map(back => {
      // The two ranges overlap: a first exam can be 140 days old and a second 125. Go by
      // examinedOn, not by position, to find the latest.
      const days = dice.int(5, 140) + back * 120;
      // Depends on the index alone, so both exams of a patient agree, and the nodes below go with
      // it. Indexes 3, 12, 21 and so on are never among those skipped above.
      const hasMass = index % 9 === 3;
      const drum = () => {
        // Half the drums are intact outright, and the other half draw from the full list, which
        // contains 'intact' as well. The result is held once so that a perforation site appears
        // only beside a perforation.
        const tm = dice.chance(0.5) ? 'intact' : code(ENT_CATALOGUE.ear.tm);
        return {
          tm,
          ...(tm === 'perforation' && { perforationSite: 'central' }),
          canal: dice.chance(0.7) ? 'clear' : 'wax',
        };
      };
      return {
        _id: sampleId('ent exam', `${index} ${back}`),
        enrolmentId: enrolment._id,
        patientId: enrolment.patientId,
        examinedOn: sample.day(-days),
        createdAt: sample.time(-days, 9, 30),
        findings: {
          ear: { right: drum(), left: drum() },
          nose: {
            septum: code(ENT_CATALOGUE.nose.septum),
            turbinates: code(ENT_CATALOGUE.nose.turbinates),
            polyps: dice.chance(0.8) ? 'none' : 'grade_2',
            discharge: 'none',
            mass: false,
          },
          throat: { tonsils: dice.pick(['1', '2', '3', 'absent']), pharynx: 'normal', larynx: 'not_seen' },
          neck: { nodes: hasMass ? ['II', 'III'] : [], thyroid: 'normal', mass: hasMass },
        },
        diagnosis: dice.pick(DIAGNOSES),
      };
    });
  });
}
