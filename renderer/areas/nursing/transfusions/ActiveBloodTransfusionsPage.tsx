import type { ScreenProps } from '#ui/shell/screen';

export const ActiveBloodTransfusionsPage = (_: ScreenProps) => <p>The transfusions are being prepared.</p>;
