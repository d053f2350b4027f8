/** The pauses of the surgical safety checklist, in their order. */
export const CHECKLIST_ORDER = ['sign_in', 'time_out', 'sign_out'] as const;
/**
 * Derived from the array, so the phases are named in one place: `as const` keeps the literals, and
 * without it this would be plain `string`. A phase added to the order also has to get its items
 * below, or the record there no longer compiles.
 */
export type ChecklistPhase = (typeof CHECKLIST_ORDER)[number];

/**
 * The items by phase; code that needs the phases in order goes through CHECKLIST_ORDER and looks
 * each one up here. No key occurs in two phases, so a key alone tells which pause an item belongs
 * to, and a new one should keep that up. The ward's list further down has keys of its own:
 * `site_marked` there and `surgical_site_marked` here are two separate ticks, and one says nothing
 * about the other.
 */
export const SAFETY_CHECKLIST_ITEMS: Readonly<
  Record<ChecklistPhase, readonly { key: string; label: string }[]>
> = {
  sign_in: [
    { key: 'patient_identity_confirmed', label: 'Patient identity confirmed' },
    { key: 'surgical_site_marked', label: 'Surgical site marked' },
    { key: 'anaesthesia_safety_check', label: 'Anaesthesia safety check complete' },
    { key: 'pulse_oximeter_functioning', label: 'Pulse oximeter on patient and functioning' },
    { key: 'known_allergy', label: 'Known allergy' },
    { key: 'difficult_airway_risk', label: 'Difficult airway / aspiration risk assessed' },
    { key: 'blood_loss_risk', label: 'Risk of blood loss > 500ml assessed' },
  ],
  time_out: [
    { key: 'team_introduction', label: 'All team members have introduced themselves' },
    { key: 'patient_site_procedure_confirmed', label: 'Patient, site, and procedure confirmed' },
    { key: 'critical_events_reviewed', label: 'Anticipated critical events reviewed' },
    { key: 'antibiotic_prophylaxis', label: 'Antibiotic prophylaxis given within last 60 min' },
    { key: 'essential_imaging', label: 'Essential imaging displayed' },
  ],
  sign_out: [
    { key: 'procedure_name_recorded', label: 'Name of procedure recorded' },
    { key: 'instrument_sponge_count', label: 'Instrument, sponge and needle counts correct' },
    { key: 'specimen_labelling', label: 'Specimen labelling confirmed' },
    { key: 'equipment_problems', label: 'Any equipment problems addressed' },
    { key: 'recovery_concerns', label: 'Key concerns for recovery and management reviewed' },
  ],
};

/** What a nurse makes sure of before the patient leaves the ward. */
export const PREOP_READINESS_CHECKS: readonly { key: string; label: string }[] = [
  { key: 'identity_band', label: 'Identity band on and checked with the patient' },
  { key: 'consent_signed', label: 'Signed consent in the notes' },
  { key: 'site_marked', label: 'Operation site marked' },
  { key: 'fasting', label: 'Fasting as ordered' },
  { key: 'allergies_checked', label: 'Allergies checked' },
  { key: 'premedication', label: 'Pre-medication given or not ordered' },
  { key: 'valuables_removed', label: 'Dentures, jewellery and nail varnish removed' },
  { key: 'results_available', label: 'Results and images go along' },
];
