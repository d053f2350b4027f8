/** What the sample people are called, where they live and what they suffer from. */
const list = (text: string) => text.trim().split(/\s*,\s*/);

/**
 * The text is cut at commas and the spaces around them are dropped. A comma left at the end would
 * add an empty name.
 */
export const FEMALE = list(
  'Maria, Grace, Ruth, Anna, Helen, Esther, Lucy, Rose, Naomi, Agnes, Cathy, Linda, Joyce, Martha, Elizabeth, Mere, Salote, Litia, Ana, Sina, Miriam, Rebecca, Veronica, Susan, Dorothy, Julie, Nancy, Clare, Theresa, Margaret',
);
export const MALE = list(
  'John, Peter, Daniel, Joseph, Samuel, Francis, Tom, James, Michael, Paul, Steven, Moses, David, Simon, Andrew, Philip, Isaac, Jacob, Tevita, Sione, Ratu, Benjamin, Martin, George, Henry, Robert, Patrick, Thomas, Elias, Aaron',
);
export const FAMILY = list(
  'Kila, Namaliu, Abel, Toua, Okuk, Wari, Sios, Mek, Tau, Ganai, Kep, Bina, Aihi, Pok, Korua, Lavo, Sere, Yama, Gande, Mondo, Aopi, Vele, Hane, Kaupa, Temu, Waim, Siaguru, Morea, Igo, Vagi, Kora, Dadi, Raka, Haoda, Lohia, Arua, Gavera, Kapi, Puka, Wamil, Teine, Kuman, Dua, Kerenga, Mathias, Bonga, Solomon, Tamate, Vuli, Leka, Faleolo, Taufa, Rokotuivuna, Nasau, Tuilagi, Hiri, Boge, Oala, Manase, Warupi',
);
/**
 * Only commas divide the entries, so "Six Mile" stays one place.
 */
export const PLACES = list(
  'Boroko, Gerehu, Hanuabada, Waigani, Koki, Tokarara, Badili, Kilakila, Six Mile, Nine Mile, Gordons, Ela Beach',
);
export const WORK = list(
  'Teacher, Farmer, Market trader, Driver, Student, Clerk, Electrician, Nurse, Fisherman, Security guard, Carpenter, Homemaker, Retired',
);
/**
 * Each entry is read by position; the labels in the type are for the reader and the compiler, and
 * nothing checks that a type or severity is spelt like the others.
 */
export const ALLERGENS: [name: string, type: string, reaction: string, severity: string][] = [
  ['Penicillin', 'medication', 'Rash', 'moderate'],
  ['Sulfamethoxazole', 'medication', 'Hives', 'moderate'],
  ['Peanuts', 'food', 'Swelling of the lips', 'severe'],
  ['Shellfish', 'food', 'Vomiting', 'mild'],
  ['Latex', 'environmental', 'Itching', 'mild'],
  ['Aspirin', 'medication', 'Wheezing', 'severe'],
  ['Bee stings', 'environmental', 'Anaphylaxis', 'severe'],
];

export interface Illness {
  name: string;
  code: string;
  department: string;
  /**
   * Left undefined, not false, for illnesses that pass, so test whether it is truthy and don't
   * compare it with false.
   */
  chronic?: boolean;
}
/**
 * The code comes first and the name second, the reverse of the interface. Both are strings, so the
 * compiler wouldn't notice if they were swapped.
 */
const ill = (code: string, name: string, department: string, chronic?: boolean): Illness => ({
  name,
  code,
  department,
  chronic,
});
/**
 * Written as calls and not as one comma-separated text, because names such as "Pneumonia,
 * unspecified" contain commas themselves and list would cut them in two. The codes follow ICD-10,
 * and each illness belongs to a single department, whose name must be spelt the same in every
 * entry for them to group together.
 */
export const ILLNESSES: Illness[] = [
  ill('I10', 'Essential hypertension', 'Internal Medicine', true),
  ill('E11.9', 'Type 2 diabetes mellitus', 'Internal Medicine', true),
  ill('J18.9', 'Pneumonia, unspecified', 'Internal Medicine'),
  ill('B54', 'Malaria, unspecified', 'Internal Medicine'),
  ill('A15.0', 'Tuberculosis of lung', 'Internal Medicine'),
  ill('J45.9', 'Asthma, unspecified', 'Internal Medicine', true),
  ill('I50.9', 'Heart failure, unspecified', 'Internal Medicine', true),
  ill('N18.3', 'Chronic kidney disease, stage 3', 'Internal Medicine', true),
  ill('K35.8', 'Acute appendicitis', 'Surgery'),
  ill('K40.9', 'Inguinal hernia', 'Surgery'),
  ill('L03.9', 'Cellulitis, unspecified', 'Surgery'),
  ill('S82.2', 'Fracture of shaft of tibia', 'Surgery'),
  ill('S52.5', 'Fracture of lower end of radius', 'Emergency'),
  ill('T14.1', 'Open wound, unspecified', 'Emergency'),
  ill('A09', 'Gastroenteritis', 'Paediatrics'),
  ill('J21.9', 'Acute bronchiolitis', 'Paediatrics'),
  ill('O80', 'Single spontaneous delivery', 'Obstetrics & Gynaecology'),
  ill('O14.9', 'Pre-eclampsia, unspecified', 'Obstetrics & Gynaecology'),
  ill('M54.5', 'Low back pain', 'Outpatients'),
  ill('J06.9', 'Upper respiratory infection', 'Outpatients'),
  ill('H66.9', 'Otitis media, unspecified', 'Outpatients'),
];

/**
 * Reasons for a visit, with no tie to the ILLNESSES above. A reason can't contain a comma, since
 * it would become two.
 */
export const REASONS = list(
  'Blood pressure review, Diabetes follow-up, Cough for two weeks, Back pain, Wound check, Antenatal visit, Child vaccination, Headaches, Review of test results, Repeat prescription, Skin rash, Before an operation',
);
