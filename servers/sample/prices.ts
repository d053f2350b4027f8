/*
 * Makes the price list and the treatment packages of one sample hospital. The list is put together
 * once, when the module loads, from a text table, the laboratory's tests and the wards; each
 * source goes through the same service() so that the entries share one shape. Codes are numbered
 * by position within their source, and ids are drawn from the codes, so the order of the entries
 * matters. Packages stand apart: they have their own prices and name their components in plain
 * text, without a link to the list.
 */
import { sampleId } from '../kit/sample';
import { harbour } from './facilities';
import { masterTests } from './laboratory';
import { wards } from './places';

/**
 * Descriptions may repeat: 'Abscess drainage' costs 110 as a procedure and 380 as surgery. The
 * serviceCode is what tells such entries apart.
 */
export interface PricedService {
  _id: string;
  serviceCode: string;
  category: string;
  description: string;
  standardPrice: number;
  currency: string;
  isActive: boolean;
  facilityId: string;
  [more: string]: unknown;
}

/** category | code | service price; service price … */
const SERVICES = `
consultation|CON|Outpatient consultation 40;Follow-up consultation 25;Specialist consultation 80;Antenatal visit 20;Child health visit 15;Dietary advice 25;Physiotherapy assessment 45;Dental consultation 35;Eye consultation 40;Telephone advice 10;Medical report 60;Fitness certificate 50
emergency|EMG|Emergency attendance 50;Resuscitation 350;Observation, up to 6 hours 90;Wound cleaning and dressing 30;Suture, up to 5 cm 60;Suture, over 5 cm 95;Nebuliser treatment 25;Splint 40;Removal of a foreign body 55;Gastric lavage 120;Snake bite treatment 480;Ambulance, within the city 80;Ambulance, outside the city 240
procedure|PRO|Plaster cast, arm 85;Plaster cast, leg 130;Removal of plaster 25;Joint injection 70;Urinary catheter 35;Nasogastric tube 30;Lumbar puncture 150;Chest drain 260;Abscess drainage 110;Skin biopsy 95;Ear syringing 25;Electrocardiogram 35;Spirometry 45;Exercise test 160;Endoscopy 420;Colonoscopy 560;Bronchoscopy 540;Cystoscopy 380;Haemodialysis session 450;Blood transfusion, one unit 180;Intravenous infusion 30;Injection 8;Dressing, small 12;Dressing, large 28;Physiotherapy session 35;Tooth extraction 45;Tooth filling 70;Root canal treatment 210;Scaling and polishing 60;Eye test 25;Removal of a nail 65;Circumcision 180;Implant insertion 40;Implant removal 50;Intrauterine device 60;Colposcopy 140;Hearing test 40;Allergy test 90;Audiogram 45;Wound vacuum dressing 160
surgery|SUR|Normal delivery 350;Assisted delivery 520;Caesarean section 1450;Appendicectomy 1250;Hernia repair 1180;Cholecystectomy 1900;Laparotomy 2200;Hysterectomy 2400;Ovarian cyst removal 1600;Tubal ligation 480;Dilatation and curettage 380;Thyroidectomy 2300;Mastectomy 2100;Skin graft 1300;Amputation, toe 620;Amputation, leg 1800;Fracture fixation, arm 1700;Fracture fixation, leg 2300;Hip replacement 6800;Knee arthroscopy 2100;Cataract surgery 900;Tonsillectomy 780;Tracheostomy 950;Prostatectomy 2900;Hydrocele repair 640;Haemorrhoidectomy 820;Burns debridement 740;Theatre fee, per hour 400;Spinal anaesthesia 260;General anaesthesia 480;Local anaesthesia 60;Recovery room 120;Emergency laparotomy 2400;Wound debridement 740;Abscess drainage 380;Drainage of abscess 380;Tendon repair 1150;Repair of inguinal hernia 1180;Lipoma excision 420;Ovarian cystectomy 1600;Plate and screws 2300;Fixation of tibial fracture 2300;Carpal tunnel release 680;Wire removal 390;Arthroscopy 2100;Plaster change 90;Pterygium 450;Lid repair 520
imaging|IMG|Chest X-ray, one view 60;Chest X-ray, two views 90;Abdominal X-ray 75;Skull X-ray 80;Spine X-ray 95;Pelvis X-ray 80;Arm X-ray 60;Leg X-ray 65;Hand X-ray 55;Foot X-ray 55;Dental X-ray 30;Abdominal ultrasound 120;Pelvic ultrasound 120;Obstetric ultrasound 90;Thyroid ultrasound 110;Breast ultrasound 120;Doppler, leg veins 180;Echocardiogram 240;Mammogram 190;CT head 520;CT chest 640;CT abdomen 720;CT with contrast, extra 180;MRI brain 1100;MRI spine 1150;Barium swallow 210;Intravenous urogram 260;Copy of images 15;Wrist X-ray 55
supplies|SUP|Crutches, pair 60;Walking frame 140;Wheelchair, per week 45;Cervical collar 38;Elastic bandage 9;Sling 12;Compression stockings 55;Colostomy bags, ten 85;Glucose meter 90;Test strips, fifty 60;Syringes, ten 6;Gloves, box 18;Mosquito net 15;Nappies, pack 22;Urine bag 8;Oxygen, per hour 12;Nebuliser mask 14;Insulin pen needles 30;Wound pack 16;Delivery kit 45;Baby kit 50;Hot water bottle 14
medication|MED|Dispensing fee 5;Chemotherapy preparation 160;Parenteral nutrition, per day 220;Antivenom, one vial 640;Rabies vaccine 85;Tetanus vaccine 12;Hepatitis B vaccine 28;Influenza vaccine 24;Yellow fever vaccine 60;HPV vaccine 48;Anti-D immunoglobulin 210;Paracetamol 500 mg, twenty 4;Amoxicillin 500 mg, twenty-one 12;Ceftriaxone 1 g 18;Artemether-lumefantrine course 15;Oral rehydration salts, ten 6;Iron and folate, thirty 5;Salbutamol inhaler 22;Insulin, one vial 45;Morphine 10 mg 9;Normal saline, one litre 10;Ringer lactate, one litre 11;Dextrose 5%, one litre 10
other|OTH|Registration 5;Lost card 10;Copy of records 20;Mortuary, per day 35;Embalming 320;Meal for a companion 12;Bed for a companion 25;Parking, per day 4;Interpreter, per hour 40;Late cancellation 20`;

/**
 * Like code() below, this is a const that runs while the module loads, so it has to stand above
 * the lists that call it.
 */
const service = (
  category: string,
  serviceCode: string,
  description: string,
  price: number,
): PricedService => {
  // The id hangs on the code alone. Two sources with the same prefix would therefore give two
  // services one id, so a new line in the table needs a prefix of its own, other than LAB and BED
  // too.
  const _id = sampleId('priced service', serviceCode);
  return {
    _id,
    id: _id,
    serviceCode,
    category,
    description,
    standardPrice: price,
    currency: 'PGK',
    isActive: true,
    effectiveFrom: '2024-01-01',
    facilityId: harbour._id,
    createdAt: '2024-01-01T00:00:00.000Z',
  };
};

/**
 * Counts from 1 with at least three digits: code('CON', 0) is 'CON-001'. A service put into the
 * middle of a line moves the codes, and with them the ids, of those after it; one added at the end
 * leaves them alone.
 */
const code = (prefix: string, at: number) => `${prefix}-${String(at + 1).padStart(3, '0')}`;

/**
 * The table's text begins with a line break. Without trim() that empty first line would become a
 * service with no name, a price of 0 and the code '-001'.
 */
const listed = SERVICES.trim()
  .split('\n')
  .flatMap(line => {
    const [category = '', prefix = '', services = ''] = line.split('|');
    return services.split(';').map((text, at) => {
      // The greedy first group leaves only the last number as the price: 'Paracetamol 500 mg,
      // twenty 4' gives 'Paracetamol 500 mg, twenty' and 4. Prices must be whole numbers; a text
      // ending in '12.50' does not match and is listed under its full text at 0.
      const [, name = text, price = '0'] = /^(.+) (\d+)$/.exec(text) ?? [];
      return service(category, code(prefix, at), name, Number(price));
    });
  });

/**
 * Price of a night by type of ward; a type not named here costs 120. The laboratory's tests have a
 * fallback as well: a price that is missing, zero or not a number becomes 30.
 */
const NIGHTS: Record<string, number> = { icu: 900, hdu: 600, nicu: 700, isolation: 250 };

/** The price list of the hospital. */
export const pricedServices: PricedService[] = [
  ...listed,
  ...masterTests.map((test, at) =>
    service('laboratory', code('LAB', at), test.testName, Number(test.price) || 30),
  ),
  ...wards.map((ward, at) =>
    service('accommodation', code('BED', at), `${ward.name}, per night`, NIGHTS[ward.type] ?? 120),
  ),
];

/**
 * What follows the price in a row is a component, however many there are. Prices are set by hand,
 * not added up: ten dialysis sessions cost 4100 here, against 10 × 450 = 4500 on the list.
 */
const PACKAGES: [name: string, category: string, price: number, ...components: string[]][] = [
  [
    'Normal Delivery Package',
    'maternity',
    650,
    'Delivery room',
    'Midwife care',
    'Ward, two nights',
    'Baby kit',
  ],
  [
    'Caesarean Package',
    'maternity',
    2100,
    'Caesarean section',
    'Anaesthesia',
    'Ward, four nights',
    'Medicines',
  ],
  ['Antenatal Care Package', 'maternity', 180, 'Antenatal visit', 'Obstetric ultrasound', 'Blood tests'],
  ['Cataract Package', 'surgery', 1150, 'Cataract surgery', 'Lens', 'Follow-up visit'],
  ['Hernia Repair Package', 'surgery', 1500, 'Hernia repair', 'Anaesthesia', 'Ward, one night'],
  ['Employment Medical', 'wellness', 160, 'Consultation', 'Chest X-ray', 'Blood tests', 'Certificate'],
  ['Diabetes Review', 'wellness', 95, 'Consultation', 'HbA1c', 'Eye test', 'Foot check'],
  ['Heart Check', 'diagnostics', 320, 'Consultation', 'Electrocardiogram', 'Echocardiogram'],
  ['Malaria Package', 'diagnostics', 45, 'Consultation', 'Blood film', 'Medicines'],
  ['Dialysis, ten sessions', 'procedure', 4100, 'Haemodialysis session'],
];

/**
 * Builds new objects at each call, whereas pricedServices is one array that its users share. Two
 * things depend on a row's content or place: a name starting with 'Dialysis' sets the quantity to
 * 10, and index 8, the Malaria Package, is the inactive one, so reordering the rows would switch
 * off another.
 */
export const servicePackages = () =>
  PACKAGES.map(([name, category, price, ...components], at) => {
    // Here the id comes from the name and the code from the position: renaming a package changes
    // its id, moving it changes its code.
    const _id = sampleId('service package', name);
    return {
      _id,
      id: _id,
      code: code('PKG', at),
      name,
      category,
      price,
      description: '',
      components: components.map(description => ({
        description,
        quantity: name.startsWith('Dialysis') ? 10 : 1,
      })),
      isActive: at !== 8,
      facilityId: harbour._id,
      createdAt: '2024-03-01T00:00:00.000Z',
    };
  });
