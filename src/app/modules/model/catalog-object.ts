import { DataObject } from './data-object';

/** Base of the catalogue's record classes. */
export abstract class CatalogObject extends DataObject {}
