import { DOMParser, XMLSerializer } from '@xmldom/xmldom';
import { setNodeDependencies } from 'xadesjs';
import * as xpath from 'xpath';

/** Gives the signing of documents what browsers have and Node lacks. The application itself never loads this. */
export function prepareNodeXml(): void {
    setNodeDependencies({ DOMParser, XMLSerializer, xpath });
}
