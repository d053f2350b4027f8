/** Departments that a new facility can start with: from which level, and in which kinds of facility. */
interface Template {
  code: string;
  name: string;
  /**
   * Compared with the facility's own level in provisioned: from this level upwards the department
   * starts switched on.
   */
  level: number;
  inClinics: boolean;
}

const template = (code: string, name: string, level: number, inClinics = false): Template => ({
  code,
  name,
  level,
  inClinics,
});

/**
 * departmentNamed finds a renamed department by comparing its templateCode with the code here, and
 * departmentOfVisit falls back on the name "Outpatients", so changing either breaks those lookups.
 */
export const CATALOGUE: Template[] = [
  template('OPD', 'Outpatients', 1, true),
  template('ED', 'Emergency', 3),
  template('MED', 'Internal Medicine', 4),
  template('SUR', 'Surgery', 4),
  template('PAED', 'Paediatrics', 3, true),
  template('OBG', 'Obstetrics & Gynaecology', 3, true),
  template('DENT', 'Dental', 2, true),
  template('EYE', 'Eye Clinic', 4, true),
  template('RAD', 'Radiology', 4),
  template('ICU', 'Intensive Care', 5),
];

interface Plan {
  organizationType: string;
  serviceLevel?: number;
  hasBirthManagement?: boolean;
  primaryDepartmentCode?: string;
}

/** What a facility of this kind and level gets; without a level, what a district hospital has. */
export function provisioned({
  organizationType,
  serviceLevel,
  hasBirthManagement,
  primaryDepartmentCode,
}: Plan) {
  const isClinic = organizationType === 'clinic';
  // Another kind of organization gets no departments, and then no warning either. The filter comes
  // first, so a clinic that names ICU as its primary department still does not get it.
  const offered = ['hospital', 'clinic'].includes(organizationType)
    ? CATALOGUE.filter(each => !isClinic || each.inClinics)
    : [];
  const level = serviceLevel ?? (isClinic ? 2 : 4);
  const departments = offered.map(({ code, name, level: from }) => {
    // The primary department and one for births ignore the level: a clinic of level 1 with births
    // has OBG enabled, though that starts at 3. A hospital without a level counts as 4, so Surgery
    // is on and ICU (5) is off.
    const isOn = from <= level || code === primaryDepartmentCode || (code === 'OBG' && hasBirthManagement);
    return { code, name, provisionAs: isOn ? 'enabled' : 'disabled' };
  });
  const warnings = serviceLevel
    ? []
    : ['Without a service level, a usual set of departments is switched on.'];
  return {
    departments,
    primaryCandidates: isClinic ? offered.map(each => each.code) : [],
    warnings: offered.length ? warnings : [],
  };
}
