import { NgModule } from '@angular/core';
import { DeliveryAccess } from './delivery-access/delivery-access';

/** What customers of home delivery see. */
@NgModule({ imports: [DeliveryAccess], exports: [DeliveryAccess] })
export class UiDeliveryModule {}
