import type { CatalogObject } from '../base/catalog-object';
import { inOrder } from './in-order';
import type { Product } from '../product';

/** Gives the members their places, from 0 on. */
export function renumber(list: readonly { sort: number }[]): void {
    for (const [at, member] of list.entries()) member.sort = at;
}

function partsOf(product: Product): CatalogObject[] {
    const categories = product.categories.flatMap(category => [category, ...category.options, ...category.depends]);
    return [...categories, ...product.selects];
}

/**
 * A copy of a product to be edited: the product stays as it is until the copy is saved. One of the shared catalogue
 * becomes the venue's own with all its parts, of which the venue chooses what it wants.
 */
export function draftOf(product: Product): Product {
    const draft = product.Copy();
    // Before anything else is written: the first write to a part of the catalogue would make it an object of its own.
    for (const part of [draft, ...partsOf(draft)]) part.IsCatalog = false;
    draft.Catalog = product.Catalog ?? (product.IsCatalog ? product : null);
    for (const category of draft.categories) {
        category.product = draft;
        for (const option of category.options) {
            Object.assign(option, { category, product: draft });
            if (option.status === 'CT') option.active = false;
        }
        renumber(inOrder(category.options));
    }
    for (const select of draft.selects) select.product = draft;
    renumber(inOrder(draft.categories));
    return draft;
}

/** What somebody else did to the product meanwhile, without a new record of it, holds for the draft too. */
export function followLive(draft: Product, live: Product): void {
    if (live.IsPurchased) draft.status = live.status;
    draft.sort = live.sort;
    draft.parent = live.parent;
    const options = live.categories.flatMap(category => category.options);
    for (const option of draft.categories.flatMap(category => category.options)) {
        const source = options.find(other => option.IsCopyOf(other));
        if (source?.IsValid) option.status = source.status;
    }
}

/** What the venue takes from the shared catalogue is its own, to be sold: the product, and the options that it has chosen. */
export function adoptDraft(draft: Product): void {
    if (draft.status === 'CT') draft.status = 'AC';
    for (const option of draft.categories.flatMap(category => category.options)) {
        if (option.active && option.status === 'CT') option.status = 'AC';
    }
}

/** Leaves out what is switched off, and what names it: a record that names one that is never sent would be refused. */
export function tidyDraft(draft: Product): void {
    for (const category of draft.categories) {
        for (const option of [...category.options]) if (!option.active) option.status = 'DE';
        if (!category.options.length) draft.DelCategory(category);
    }
    const kept = new Set(draft.categories.flatMap(category => category.options));
    for (const category of draft.categories) {
        for (const depend of [...category.depends]) {
            if (!depend.option || !kept.has(depend.option)) category.DelDepend(depend);
        }
    }
    for (const select of [...draft.selects]) {
        for (const choice of [...select.options]) if (choice.status === 'DE') select.DelOption(choice);
        if (!select.IsActive) draft.DelSelect(select);
    }
}
