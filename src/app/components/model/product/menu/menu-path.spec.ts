/*
 * Walks a MenuPath over a bare div, checking the group it stands in and the scroll position after
 * the moves.
 */
import { ElementRef, signal } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { expect, it } from 'vitest';
import { Product } from '../../../../modules/model/product';
import { TestSurroundings } from '../../../../modules/model/testing/test-surroundings';
import { MenuPath } from './menu-path';

it('leads back to a list as it was left, and out of what has gone', () => {
    const data = new TestSurroundings();
    const [drinks, wines, reds] = [1, 2, 3].map(() => new Product(null, data));
    const list = document.createElement('div');
    const path = TestBed.runInInjectionContext(() => new MenuPath(signal(new ElementRef(list))));
    const shown = () => {
        // The path writes the scroll position after the next render, so a tick has to run first.
        TestBed.tick();
        return [path.parent, list.scrollTop];
    };
    list.scrollTop = 300;
    path.Enter(drinks);
    expect(shown()).toEqual([drinks, 0]);
    path.Enter(wines);
    path.Enter(reds);
    // The way is reds, wines, drinks, top: wines is at index 1, so the first two go.
    path.Keep(parent => parent !== wines);
    expect(shown()).toEqual([drinks, 0]);
    path.MoveBack();
    expect(shown()).toEqual([null, 300]);
});
