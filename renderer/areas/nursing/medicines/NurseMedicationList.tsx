interface NurseMedicationListProps {
  userId: string;
  /** Opens somebody's administration record. */
  onOpen: (patientId: string) => void;
}

export const NurseMedicationList = (_: NurseMedicationListProps) => <p>The list is being prepared.</p>;
