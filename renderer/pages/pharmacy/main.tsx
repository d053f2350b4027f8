import { PharmacyApp } from '#auth/pharmacy/PharmacyApp';
import { mountPage } from '../mountPage';

mountPage(PharmacyApp);
