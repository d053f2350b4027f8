import './dispensing/uncollectedEntries';
import { renameSignedOrders, watchSignedOrders } from './services/electronicSignatures';

watchSignedOrders();
void renameSignedOrders();
