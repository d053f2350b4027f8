import type { ScreenProps } from '#ui/shell/screen';
import type { Views } from '#ui/shell/views';

export interface MedicinesPageProps extends ScreenProps {
  initialOptions?: Partial<Views['medications']> | null;
}

export const MedicinesPage = (_: MedicinesPageProps) => <p>The medicine round is being prepared.</p>;
