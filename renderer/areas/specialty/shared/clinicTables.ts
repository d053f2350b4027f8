import type { ComponentType } from 'react';
import { screen } from '#ui/shell/screen';
import type { SpecialtyPanelProps, SpecialtyRegisterProps } from './clinicTypes';

/**
 * A clinic's part of a patient's record, by the department's specialty. One that has none of its own works with the
 * department's intake forms. Name it loaded on demand: `dental: screen(() => import('../dental/DentalChartPanel')…)`.
 */
export const SPECIALTY_PANELS: Readonly<Record<string, ComponentType<SpecialtyPanelProps> | undefined>> = {
  dental: screen(() => import('../dental/DentalChartPanel').then(m => m.DentalChartPanel)),
  general: screen(() => import('../chronic/ChronicCarePanel').then(m => m.ChronicCarePanel)),
  oncology: screen(() => import('../oncology/OncologyPanel').then(m => m.OncologyPanel)),
  ent: screen(() => import('../ent/EntPatientPanel').then(m => m.EntPatientPanel)),
  surgery: screen(() => import('../surgery/SurgicalPathwayPanel').then(m => m.SurgicalPathwayPanel)),
  obstetrics: screen(() => import('../maternity/ObstetricsPatientPanel').then(m => m.ObstetricsPatientPanel)),
  pediatrics: screen(() => import('../boards/ChildHealthPanel').then(m => m.ChildHealthPanel)),
  psychiatry: screen(() =>
    import('../psychiatry/PsychiatryPatientPanel').then(m => m.PsychiatryPatientPanel),
  ),
  emergency: screen(() => import('../emergency/EmergencyVisitsPanel').then(m => m.EmergencyVisitsPanel)),
  icu: screen(() => import('../emergency/CriticalCareUnit').then(m => m.IntensiveCarePanel)),
  neonatal: screen(() => import('../emergency/CriticalCareUnit').then(m => m.NewbornUnitPanel)),
  sti: screen(() => import('../sti/StiClinicPanel').then(m => m.StiClinicPanel)),
  hiv_care: screen(() => import('../hiv/HivClinicPanel').then(m => m.HivClinicPanel)),
};

/** The register or board of all of a clinic's patients; without one, the list of enrolled patients stands there. */
export const SPECIALTY_REGISTERS: Readonly<
  Record<string, ComponentType<SpecialtyRegisterProps> | undefined>
> = {
  dental: screen(() => import('../dental/DentalRegister').then(m => m.DentalRegister)),
  general: screen(() => import('../chronic/NcdRegister').then(m => m.NcdRegister)),
  oncology: screen(() => import('../oncology/OncologyRegister').then(m => m.OncologyRegister)),
  obstetrics: screen(() => import('../boards/AncBoard').then(m => m.AncBoard)),
  gynecology: screen(() => import('../boards/GynaecologyRecallBoard').then(m => m.GynaecologyRecallBoard)),
  pediatrics: screen(() => import('../boards/ChildHealthBoard').then(m => m.ChildHealthBoard)),
  ophthalmology: screen(() => import('../boards/EyeCareBoard').then(m => m.EyeCareBoard)),
  psychiatry: screen(() => import('../boards/MentalHealthBoard').then(m => m.MentalHealthBoard)),
  ent: screen(() => import('../ent/EntRegister').then(m => m.EntRegister)),
  surgery: screen(() => import('../surgery/SurgeryRegister').then(m => m.SurgeryRegister)),
  emergency: screen(() => import('../emergency/EmergencyLiveBoard').then(m => m.EmergencyLiveBoard)),
  icu: screen(() => import('../emergency/CriticalCareUnit').then(m => m.IntensiveCareRegister)),
  neonatal: screen(() => import('../emergency/CriticalCareUnit').then(m => m.NewbornUnitRegister)),
  sti: screen(() => import('../sti/StiRegister').then(m => m.StiRegister)),
  hiv_care: screen(() => import('../hiv/HivRegister').then(m => m.HivRegister)),
};
